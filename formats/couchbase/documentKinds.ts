import type { Values } from '../drafts/draft.ts';

/** A field with more values than this identifies documents instead of their kinds. */
const mostValues = 30;
/** The share of documents that must have the field. */
const leastShare = 0.7;
const mostFields = 5000;

/** Searches documents, one at a time, for the field that tells their kinds. */
export const createKindFinder = () => {
  const fields = new Map<string, { count: number; readonly values: Set<string> }>();
  let total = 0;

  const add = (document: Values): void => {
    total += 1;
    for (const [name, value] of Object.entries(document)) {
      if (typeof value !== 'string' || (fields.size >= mostFields && !fields.has(name))) continue;
      const field = fields.get(name) ?? { count: 0, values: new Set() };
      fields.set(name, field);
      field.count += 1;
      if (field.values.size < mostValues) field.values.add(value.slice(0, 100));
    }
  };

  /** `known` is the server's choice, which may also be none. */
  const suggest = (known?: string) => {
    const likely = [...fields].filter(
      ([name, { count, values }]) => name === known || (count >= total * leastShare && values.size < mostValues),
    );
    // A field with a single value separates nothing.
    const rank = ({ size }: Set<string>) => (size > 1 ? size : mostValues);
    let best: { name: string; count: number; values: Set<string> } | undefined;
    for (const [name, { count, values }] of likely) {
      if (!best || (count >= best.count && rank(values) < rank(best.values))) best = { name, count, values };
    }
    const documentList = likely.map(([name]) => name);
    const documentKind = known === '' || (known && fields.has(known)) ? known : (best?.name ?? '');
    return {
      documentList,
      documentKind,
      otherDocKinds: [...fields.keys()].filter((name) => !documentList.includes(name)),
    };
  };
  return { add, suggest };
};

/**
 * The field of the first flavor that the server's INFER returns: "`type` = "beer"". Empty if no single field identifies
 * it.
 */
export const findFlavorField = ([first]: readonly Values[]): string | undefined => {
  if (!first) return undefined;

  const term = /^[`']?([^`'",=]+?)[`']? ?= ?(?:"(?:[^"\\]|\\.)*"|[^,]*)$/;
  return term.exec(String(first['Flavor'] ?? '').trim())?.[1] ?? '';
};
