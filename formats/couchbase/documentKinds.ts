import type { Values } from '../drafts/draft.ts';

/** A field with so many values names things, not kinds of them. */
const mostValues = 30;
/** Of the documents. */
const leastShare = 0.7;
const mostFields = 5000;

/** Looks at documents, one at a time, for the field that tells their kinds apart. */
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

  const suggest = (known?: string) => {
    const likely = [...fields].filter(
      ([name, { count, values }]) => name === known || (count >= total * leastShare && values.size < mostValues),
    );
    // The one that most documents have, and of those the one with the fewest values. A single value parts nothing.
    const rank = ({ size }: Set<string>) => (size > 1 ? size : mostValues);
    const [best] = likely.toSorted(
      ([, one], [, other]) => other.count - one.count || rank(one.values) - rank(other.values),
    );
    const documentList = likely.map(([name]) => name);
    const documentKind = known !== undefined && fields.has(known) ? known : (best?.[0] ?? '');
    return {
      documentList,
      documentKind,
      otherDocKinds: [...fields.keys()].filter((name) => !documentList.includes(name)),
    };
  };
  return { add, suggest };
};

/** The field by which the server's INFER tells most flavors apart: "`type` = "beer", `abv` = 5". */
export const findFlavorField = (flavors: readonly Values[]): string | undefined => {
  const terms = flavors.flatMap(({ Flavor }) => [
    ...String(Flavor ?? '').matchAll(/(?:^|, ?)[`']?([^`'",=]+?)[`']? ?= ?(?:"(?:[^"\\]|\\.)*"|[^,]*)/g),
  ]);
  const [most] = [...Map.groupBy(terms, ([, field]) => field)].toSorted(
    ([, one], [, other]) => other.length - one.length,
  );

  return most?.[0];
};
