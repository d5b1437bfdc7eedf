import type { Field } from '../../model/field.ts';

/** The names in a dotted path. One that has dots itself stands in quotes: a."b.c".d */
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

/** The field that a dotted path of names leads to. Items of arrays are named by their place; choices need no name. */
export const findFieldByName = (
  fields: readonly Field[] | undefined,
  path: string | readonly string[],
): Field | undefined => {
  // Whoever names a column "first.name" may not know that dots part names.
  const column = typeof path === 'string' ? fields?.find((candidate) => candidate.name === path) : undefined;
  const [name, ...rest] = typeof path === 'string' ? splitString(path) : path;
  if (column || name === undefined) return column;

  // A field may be called "2". What has that name is meant, before what stands at that place.
  const field =
    fields?.find((candidate) => candidate.name === name || (candidate.code && candidate.code === name)) ??
    (/^(?:\d+|.*\[\d+\].*)$/.test(name) ? fields?.[placeIn(name)] : undefined);
  if (!field) {
    // What is inside of alternatives belongs to the field around them.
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
