/**
 * Turns a tree of elements into an indented XML document in UTF-8. Text and attribute values both
 * pass through escapeXml, while element and attribute names are written as given. Nested elements
 * are written by recursion, two spaces deeper at each level, and an element whose content is an
 * empty list or an empty string closes itself.
 */
export interface XmlElement {
  readonly name: string;
  readonly attributes: Readonly<Record<string, string | number | boolean | undefined>>;
  readonly content: readonly XmlElement[] | string;
}

/** An attribute without a value is left out. */
export const element = (
  name: string,
  attributes: XmlElement['attributes'],
  content: XmlElement['content'] = [],
): XmlElement => ({ name, attributes, content });

export const writeXml = (root: XmlElement): string =>
  `<?xml version="1.0" encoding="UTF-8"?>\n${writeElement(root, '')}`;

const writeElement = ({ name, attributes, content }: XmlElement, indent: string): string => {
  // The replacement has to follow escapeXml, which would otherwise escape the ampersand of each
  // reference. A parser turns bare tabs and line breaks in attributes into spaces.
  const words = Object.entries(attributes).flatMap(([key, value]) =>
    value === undefined
      ? []
      : ` ${key}="${escapeXml(String(value)).replace(/[\t\n\r]/g, (letter) => `&#${letter.charCodeAt(0)};`)}"`,
  );
  const start = `${indent}<${name}${words.join('')}`;
  if (content.length === 0) return `${start}/>\n`;
  if (typeof content === 'string') return `${start}>${escapeXml(content)}</${name}>\n`;

  return `${start}>\n${content.map((each) => writeElement(each, `${indent}  `)).join('')}${indent}</${name}>\n`;
};

const references: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/** XML can't contain most control characters, nor half of a surrogate pair. */
const escapeXml = (text: string): string =>
  text
    .toWellFormed()
    // oxlint-disable-next-line no-control-regex
    .replace(/[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]/g, '')
    .replace(/[&<>"]/g, (letter) => references[letter] ?? letter);
