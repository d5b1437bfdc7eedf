import { encode } from '../../common/bson/encode.ts';
import type { LiteralSyntaxError } from '../../common/bson/literalJson.ts';
import { markLongScalar } from '../../common/bson/longNumbers.ts';
import { getPointerSteps } from './jsonSchema.ts';

export type TextMode = 'json' | 'yaml';

/** Both count from 1. */
export interface TextPlace {
  readonly line: number;
  readonly column: number;
}

export type ParsedText =
  | { readonly value: unknown; readonly hasComments: boolean }
  | { readonly error: string; readonly place: TextPlace };

/**
 * The value of a typed schema or document, or the place where its syntax is wrong. JSON may hold the values of a
 * database. A key that stands twice in an object is wrong, too: one of its values would be lost, and whoever renames a
 * field may have typed only half of its name.
 */
export const parseText = async (text: string, mode: TextMode): Promise<ParsedText> => {
  if (mode === 'json') {
    const errors: LiteralSyntaxError[] = [];
    const value = encode({ data: text, logger: { log: (error) => errors.push(error) } });
    const [error] = errors;
    // The blank lines at the start weren't read.
    const skipped = text.slice(0, text.length - text.trimStart().length).split('\n').length - 1;
    if (error) return { error: error.message, place: { line: error.line + skipped, column: error.column + 1 } };

    const { repeatedKey, hasComments } = inspectJson(text);
    if (repeatedKey === undefined) return { value, hasComments };
    const lines = text.slice(0, repeatedKey).split('\n');
    return { error: keyStandsTwice, place: { line: lines.length, column: (lines.at(-1)?.length ?? 0) + 1 } };
  }

  const { document, getPlace } = await parseYaml(text);
  const [error] = document.errors;
  if (error) {
    const message = error.code === 'DUPLICATE_KEY' ? keyStandsTwice : error.message;
    return { error: message, place: getPlace(error.pos[0]) };
  }
  const { CST, Lexer, visit } = await import('yaml');
  try {
    visit(document, { Scalar: markLongScalar });
    // An alias may make a value contain itself, which JSON refuses.
    const value: unknown = JSON.parse(JSON.stringify(document.toJS() ?? null));
    return { value, hasComments: [...new Lexer().lex(text)].some((token) => CST.tokenType(token) === 'comment') };
  } catch (cause) {
    return { error: cause instanceof Error ? (cause.message.split('\n')[0] ?? '') : String(cause), place: getPlace(0) };
  }
};

const keyStandsTwice = 'This key stands here twice.';

/** What a parser of JSON drops without a word: comments, and all but the last of the values under one key. */
const inspectJson = (text: string): { readonly repeatedKey?: number; readonly hasComments: boolean } => {
  const keys: Set<string>[] = [];
  let latest = { name: '', offset: 0 };
  let hasComments = false;
  for (const { 0: part, index } of text.matchAll(jsonParts)) {
    if (part === '{' || part === '[') keys.push(new Set());
    else if (part === '}' || part === ']') keys.pop();
    else if (part.startsWith('"')) latest = { name: part, offset: index };
    else if (part !== ':') hasComments ||= /^\/[/*]/.test(part);
    else if (keys.at(-1)?.has(latest.name)) return { repeatedKey: latest.offset, hasComments };
    else keys.at(-1)?.add(latest.name);
  }
  return { hasComments };
};

/** Texts, comments, regular expressions, and the signs that hold JSON together. */
const jsonParts = /"[^"\\]*(?:\\.[^"\\]*)*"|\/\/[^\n\r]*|\/\*[^]*?\*\/|\/(?:[^\n/\\]|\\.)+\/|[:[\]{}]/g;

/**
 * Creates a function that finds the place of a JSON Pointer's target in a text of JSON or YAML, or of the nearest value
 * around it.
 */
export const createLocator = async (text: string): Promise<(pointer: string) => TextPlace> => {
  const { isMap, isScalar, isSeq, isNode } = await import('yaml');
  const { document, getPlace } = await parseYaml(text);

  return (pointer) => {
    let [node, offset]: [unknown, number] = [document.contents, 0];
    for (const step of getPointerSteps(`#${pointer}`)) {
      const pair = isMap(node) ? node.items.find(({ key }) => isScalar(key) && String(key.value) === step) : undefined;
      const item: unknown = isSeq(node) ? node.items[Number(step)] : undefined;
      const found = pair?.key ?? item;
      if (!isNode(found)) break;
      [node, offset] = [pair ? pair.value : item, found.range?.[0] ?? offset];
    }
    return getPlace(offset);
  };
};

const parseYaml = async (text: string) => {
  const { LineCounter, parseDocument } = await import('yaml');
  const lineCounter = new LineCounter();
  const getPlace = (offset: number): TextPlace => {
    const { line, col } = lineCounter.linePos(offset);
    return { line: Math.max(line, 1), column: Math.max(col, 1) };
  };

  return { document: parseDocument(text, { lineCounter, prettyErrors: false }), getPlace };
};
