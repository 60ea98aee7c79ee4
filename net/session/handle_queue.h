#pragma once

#include "net/session/connection.h"

// Handles the messages that wait for the frame, in the order in which they came. Some messages contain compressed data,
// which is unpacked when they are handled. When kReceiveBudget bytes have been unpacked for a connection, its other
// messages wait for the next call.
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
