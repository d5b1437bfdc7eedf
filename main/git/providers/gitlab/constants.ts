/** Beside the first page of a story that has more, this many of its newest entries are shown. */
export const mostRecentEvents = 10;
