/** The short form that people use. Git understands it, too, as long as no other hash begins alike. */
export const shortenHash = (hash: string): string => hash.slice(0, 7);
