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

export type ParsedText = { readonly value: unknown } | { readonly error: string; readonly place: TextPlace };

/**
 * The value of a typed schema or document, or the place where its syntax is wrong. JSON may hold the values of a
 * database.
 */
export const parseText = async (text: string, mode: TextMode): Promise<ParsedText> => {
  if (mode === 'json') {
    const errors: LiteralSyntaxError[] = [];
    const value = encode({ data: text, logger: { log: (error) => errors.push(error) } });
    const [error] = errors;
    // The blank lines at the start weren't read.
    const skipped = text.slice(0, text.length - text.trimStart().length).split('\n').length - 1;
    return error
      ? { error: error.message, place: { line: error.line + skipped, column: error.column + 1 } }
      : { value };
  }

  const { document, getPlace } = await parseYaml(text);
  const [error] = document.errors;
  if (error) return { error: error.message, place: getPlace(error.pos[0]) };
  try {
    const { visit } = await import('yaml');
    visit(document, { Scalar: markLongScalar });
    // An alias may make a value contain itself, which JSON refuses.
    return { value: JSON.parse(JSON.stringify(document.toJS() ?? null)) };
  } catch (cause) {
    return { error: cause instanceof Error ? (cause.message.split('\n')[0] ?? '') : String(cause), place: getPlace(0) };
  }
};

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
