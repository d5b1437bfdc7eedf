/**
 * Splits a name into words: "orderID", "order_id" and "Order ID" have the same two, and "URLPath" has two, too. Digits
 * belong to the word before them.
 */
export const splitWords = (name: string): readonly string[] => name.split(betweenWords).filter(Boolean);

const betweenWords = /[\s_./-]+|(?<=[\p{Ll}\p{N}])(?=\p{Lu})|(?<=\p{Lu})(?=\p{Lu}(?!s(?!\p{Ll}))\p{Ll})/u;
