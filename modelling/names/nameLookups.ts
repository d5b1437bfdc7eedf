import type { Field } from '../../model/field.ts';

/** Splits a dotted path into names. A name with dots is in quotes: a."b.c".d */
export const splitString = (path: string | undefined): readonly string[] => {
  const names: string[] = [];
  let rest = path ? `${path.replace(/\.$/, '')}.` : '';
  while (rest !== '') {
    const match = /^(?:['"`’](?<quoted>.+?)['"`’]\.|(?<plain>[^.]*)\.)/s.exec(rest);
    names.push(match?.groups?.['quoted'] ?? match?.groups?.['plain'] ?? rest);
    rest = match ? rest.slice(match[0].length) : '';
  }

  return names;
};

/** Finds the field at a dotted path of names. Items of arrays are found by their place; choices are skipped. */
export const findFieldByName = (
  fields: readonly Field[] | undefined,
  path: string | readonly string[],
): Field | undefined => {
  // The text may be the name of a column with a dot, such as "first.name", written without quotes.
  const column = typeof path === 'string' ? fields?.find((candidate) => candidate.name === path) : undefined;
  const [name, ...rest] = typeof path === 'string' ? splitString(path) : path;
  if (column || name === undefined) return column;

  // A field may have the name "2". It takes precedence over the item at that place.
  const field =
    fields?.find((candidate) => candidate.name === name || (candidate.code && candidate.code === name)) ??
    (/^(?:\d+|.*\[\d+\].*)$/.test(name) ? fields?.[placeIn(name)] : undefined);
  if (!field) {
    // The fields in alternatives are found as if they stood directly in the field around the choice.
    const transparent = (fields ?? []).filter((candidate) => candidate.type === 'choice' || candidate.subschema);
    for (const { properties } of transparent) {
      const found = findFieldByName(properties, [name, ...rest]);
      if (found) return found;
    }
    return undefined;
  }

  return rest.length === 0 ? field : findFieldByName(field.properties, rest);
};

const placeIn = (name: string): number => Number(/\[(\d+)\]/.exec(name)?.[1] ?? name);
