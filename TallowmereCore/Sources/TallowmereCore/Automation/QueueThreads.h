#pragma once

#include "Support/WorkQueue.h"

// The threads of the card queue whose work has an order. They may hang in a disk for a while, so they are
// never joined.
namespace QueueThreads {

WorkQueue& prepare();   // cards are planned one after the other: none takes another's folder
WorkQueue& existing();  // searches for copies, which read whole cards

}  // namespace QueueThreads
