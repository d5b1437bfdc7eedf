/** As git itself tells binary files from texts. */
export const hasBinaryBeginning = (text: string): boolean => text.slice(0, 8000).includes('\0');
