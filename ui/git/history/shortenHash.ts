/** As people say it. Git itself understands it too, as long as no other one begins alike. */
export const shortenHash = (hash: string): string => hash.slice(0, 7);
