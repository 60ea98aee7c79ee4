#pragma once

#include "net/session/connection.h"

// Handles the messages that wait for the frame, in the order in which they came. What a message unpacks while it is
// handled counts like what the pass itself unpacks: whoever has had his share goes on in the next one.
template <class Queue, class F> void HandleQueue(Queue& queue, F&& handle)
{
    for (const auto& message : queue) message.GetConnection().UnpackedByForms = 0;
    for (size_t left = queue.size(); left != 0 && !queue.empty(); --left) { // a message may end the session
        const auto message = std::move(queue.front());
        queue.pop_front();
        CNetConnection& connection = message.GetConnection();
        if (connection.UnpackedByForms >= CNetConnection::kReceiveBudget) {
            queue.push_back(message);
            continue;
        }
        connection.QueuedBytes -= message.Size;
        const CNetConnection::CHandling handling(connection);
        handle(message);
    }
}
