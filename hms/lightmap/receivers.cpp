/*
 * Keeps a list of receivers in step with a map from each corpus to its place there. Places stay
 * valid because std::list iterators survive changes to other elements.
 */
#include "hms/lightmap/receivers.h"

#include "hms/corpus.h"

void CHmsLightMapReceivers::Add(SReceiver receiver)
{
    // Taken before the receiver is moved away. The corpus must not be null.
    const CHmsCorpus* const corpus = receiver.Corpus.Get();
    Remove(*corpus);
    m_Places[corpus] = m_List.insert(m_List.end(), std::move(receiver));
}

void CHmsLightMapReceivers::Remove(const CHmsCorpus& corpus)
{
    const auto place = m_Places.find(&corpus);
    if (place == m_Places.end()) return;
    m_List.erase(place->second);
    m_Places.erase(place);
}

void CHmsLightMapReceivers::MarkPlaced(const CHmsCorpus& corpus)
{
    if (const auto place = m_Places.find(&corpus); place != m_Places.end()) place->second->IsPlaced = true;
}
