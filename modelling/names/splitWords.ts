/**
 * Splits a name into words: "orderID", "order_id" and "Order ID" have the same two, and "URLPath" has two, too. Digits
 * belong to the word before them.
 */
export const splitWords = (name: string): readonly string[] => name.split(betweenWords).filter(Boolean);

/** Whether two names differ only in how they are spelled: "homeId" and "home_id". */
export const hasSameWords = (one: string, other: string): boolean => {
  const [own, others] = [one, other].map((name) => splitWords(name).join(' ').toLowerCase());
  return own === others;
};

const betweenWords = /[\s_./-]+|(?<=[\p{Ll}\p{N}])(?=\p{Lu})|(?<=\p{Lu})(?=\p{Lu}(?!s(?!\p{Ll}))\p{Ll})/u;
