/*
 * Runs a method's steps over one stripe, each ahead of the finished row by its lead.
 */
#include "nodes/debayer/SiteRows.h"

#include <algorithm>

namespace Kova
{

void walkRows(const Stripe& stripe, int height, std::initializer_list<RowStep> steps)
{
    // Relies on the first step having the longest lead.
    const int longestLead = steps.begin()->lead;
    // With start 100 and lead 4, y = 92 takes the first step to row 96, the earliest it must fill.
    for (int y = stripe.start - 2 * longestLead; y < stripe.end(); ++y)
        for (const RowStep& step : steps) {
            const int row = y + step.lead;
            if (row >= std::max(stripe.start - step.lead, 0) && row < height)
                step.fill(row);
        }
}

}
