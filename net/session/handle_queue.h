#pragma once

#include "net/session/connection.h"

// Handles the messages that wait for the frame, in the order in which they came. Each connection has a share of what
// messages may unpack while they are handled. When a connection has used up its share, its other messages wait for the
// next pass.
template <class Queue, class F> void HandleShareOfQueue(Queue& queue, F&& handle)
{
    for (const auto& message : queue) message.GetConnection().UnpackedByForms = 0;
    // the queue may become empty earlier, because a message may end the session
    for (size_t left = queue.size(); left != 0 && !queue.empty(); --left) {
        const auto message = std::move(queue.front());
        queue.pop_front();
        CNetConnection& connection = message.GetConnection();
        if (connection.UnpackedByForms >= CNetConnection::kReceiveBudget) {
            queue.push_back(message);
            continue;
        }
        connection.UnhandledBytes -= message.Size;
        const CNetConnection::CHandling handling(connection);
        handle(message);
    }
}
