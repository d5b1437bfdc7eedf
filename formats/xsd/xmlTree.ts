import { XMLParser, XMLValidator } from 'fast-xml-parser';
import type { Place } from '../reading/readFailure.ts';

/** An element with its prefix resolved, so that it doesn't matter whether a file writes "xs:", "xsd:" or nothing. */
export interface XmlNode {
  readonly name: string;
  readonly namespace: string | undefined;
  readonly attributes: Readonly<Record<string, string | undefined>>;
  readonly children: readonly XmlNode[];
  readonly text: string;
  /** The namespaces of the prefixes that are valid here. Names in the values of attributes need them, too. */
  readonly scope: ReadonlyMap<string, string>;
  /** Where the element starts in the text. */
  readonly offset: number;
}

interface XmlFault {
  readonly fault: string;
  readonly place: Place;
  /** The file may be well-formed nevertheless. */
  readonly isTooDeep?: boolean;
}

export const parseXml = (given: string): XmlNode | XmlFault => {
  const text = withoutParameterEntities(given);
  const verdict = XMLValidator.validate(text);
  if (verdict !== true) {
    const { msg, line, col } = verdict.err;
    return { fault: describeOpenTags(msg) ?? msg, place: { line, column: col } };
  }

  try {
    const [root] = toNodes(parser.parse(text), new Map());
    return root ?? { fault: 'Start tag expected.', place: {} };
  } catch (error) {
    // External or multiplying entities, and endless nesting.
    const { message } = error as Error;
    return { fault: message, place: {}, isTooDeep: message.startsWith('Maximum nested tags') };
  }
};

/** If a text ends too early, the validator lists the open tags as JSON. The last one should have been closed first. */
const describeOpenTags = (message: string): string | undefined => {
  const tag = /"([^"]+)"\s*\]' found\.$/.exec(message)?.[1];
  return tag && `<${tag}> is not closed.`;
};

/**
 * Old schemas have parameter entities in their DOCTYPE, which the parser refuses. They are replaced by blanks, so that
 * all places stay the same.
 */
const withoutParameterEntities = (text: string): string => {
  const start = text.indexOf('<!DOCTYPE');
  const length = start === -1 ? -1 : text.slice(start).search(/\]\s*>/);
  if (length === -1) return text;

  const doctype = text
    .slice(start, start + length)
    .replace(/<!ENTITY\s+%[^<>]*>|%[\w.-]+;/g, (entity) => entity.replace(/\S/g, ' '));
  return text.slice(0, start) + doctype + text.slice(start + length);
};

export const splitName = (name: string): { readonly prefix: string; readonly local: string } => {
  const colon = name.indexOf(':');

  return { prefix: name.slice(0, Math.max(colon, 0)), local: name.slice(colon + 1) };
};

export const childrenOf = (node: XmlNode | undefined, name: string): readonly XmlNode[] =>
  node?.children.filter((child) => child.name === name) ?? [];

export const childOf = (node: XmlNode | undefined, ...names: readonly string[]): XmlNode | undefined =>
  node?.children.find((child) => names.includes(child.name));

export const descendantsOf = (node: XmlNode): readonly XmlNode[] =>
  node.children.flatMap((child) => [child, ...descendantsOf(child)]);

/** An attribute of another namespace, whichever prefix the file has for it. */
export const getForeignAttribute = ({ attributes }: XmlNode, name: string): string | undefined =>
  Object.entries(attributes).find(([key]) => key.endsWith(`:${name}`))?.[1];

const parser = new XMLParser({
  preserveOrder: true,
  ignoreAttributes: false,
  attributeNamePrefix: '',
  parseTagValue: false,
  trimValues: false,
  htmlEntities: true,
  ignorePiTags: true,
  captureMetaData: true,
  // An element inside of another needs three tags or more, so this is more than a model can hold.
  maxNestedTags: 1000,
});

type Parsed = Readonly<Record<string | symbol, unknown>>;

const metaData = XMLParser.getMetaDataSymbol() as symbol;

const toNodes = (list: readonly Parsed[], outer: ReadonlyMap<string, string>): readonly XmlNode[] =>
  list.flatMap((parsed) => {
    const tag = getTag(parsed);
    if (!tag) return [];

    const attributes = (parsed[':@'] ?? {}) as Readonly<Record<string, string>>;
    const declared = Object.entries(attributes)
      .filter(([key]) => /^xmlns(:|$)/.test(key))
      .map(([key, namespace]) => [key.slice('xmlns:'.length), namespace] as const);
    const scope = declared.length > 0 ? new Map([...outer, ...declared]) : outer;
    const { prefix, local } = splitName(tag);
    const content = parsed[tag] as readonly Parsed[];

    return {
      name: local,
      namespace: scope.get(prefix),
      attributes,
      children: toNodes(content, scope),
      text: local === 'documentation' ? getText(content) : '',
      scope,
      offset: (parsed[metaData] as { readonly startIndex?: number } | undefined)?.startIndex ?? 0,
    };
  });

const getTag = (parsed: Parsed): string | undefined => Object.keys(parsed).find((key) => !/^[:#?]/.test(key));

/** Documentation may contain markup. */
const getText = (content: readonly Parsed[]): string =>
  content.map((parsed) => parsed['#text'] ?? getText((parsed[getTag(parsed) ?? ''] ?? []) as Parsed[])).join('');
