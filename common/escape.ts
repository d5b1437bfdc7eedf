/** A text that means nothing but its letters in HTML, between the quotes of an attribute too. */
export const escapeHtml = (text: string): string => text.replace(/[&<>"']/g, (letter) => `&#${letter.charCodeAt(0)};`);

/** A text that means nothing but its letters in a regular expression. */
export const escapeExpression = (text: string): string => text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');
