/** A part of an address as plain text. Many write "100%" where they should have written "100%25": that stays. */
export const withoutEscapes = (text: string): string => {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
};
