import { memoize } from '../../common/memoize.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { splitString } from '../../modelling/names/nameLookups.ts';

/** A field with its path in attribute sheets: its name behind those of the fields around it. */
export interface PlacedField {
  readonly field: Field;
  readonly path: string;
  /** The same path with technical names. */
  readonly codePath: string;
  readonly parentId?: Id | undefined;
}

/** All fields of an entity, a view or a block of definitions, each before those inside of it. */
export const listPlacedFields = memoize((owner: TreeItem): readonly PlacedField[] => {
  const placed: PlacedField[] = [];
  const add = (fields: readonly Field[] | undefined, above: PlacedField | undefined): void => {
    for (const [place, field] of (fields ?? []).entries()) {
      const name = quoteName(getStep(field, place));
      const code = quoteName(field.code || getStep(field, place));
      const found: PlacedField = {
        field,
        path: above ? `${above.path}.${name}` : name,
        codePath: above ? `${above.codePath}.${code}` : code,
        parentId: above?.field.id,
      };
      placed.push(found);
      add(field.properties, found);
    }
  };
  add(owner.properties, undefined);
  return placed;
});

/** The step for a field in a path. Without a name, this is its kind or its place. */
const getStep = (field: Field, place: number): string => {
  if (isItem(field)) return `[${place}] ${field.name ?? ''}`.trim();
  return field.name || field.choice || field.conditional || '';
};

/** The name of a field by its step in a path. Nothing if the step is only a place. */
export const readStep = (step: string): string | undefined => {
  const match = /^\[\d+\] ?(.*)$/s.exec(step);
  return match ? match[1] || undefined : step;
};

/** The path without the place of an item in its list, which changes with other items. */
export const withoutPlace = (path: string): string => {
  const steps = splitPath(path);
  return joinPath([...steps.slice(0, -1), readStep(steps.at(-1) ?? '') ?? '']);
};

export const joinPath = (steps: readonly string[]): string => steps.map(quoteName).join('.');

/** The steps of a path. In a step, a dot behind a quote is escaped, since it would end the name. */
export const splitPath = (path: string): readonly string[] =>
  splitString(path).map((name) => name.replaceAll('\\u002e', '.'));

/** Quotes a name, also if its blanks would otherwise be taken for a typing mistake. */
const quoteName = (name: string): string =>
  /^['"`’\s]|\.|\s$/.test(name) ? `"${name.replace(/(?<=['"`’])\./g, '\\u002e')}"` : name;

/** The fields by their paths, with both kinds of names. */
export const indexPaths = memoize((owner: TreeItem): ReadonlyMap<string, Field> => {
  const fields = listPlacedFields(owner).toReversed();
  return new Map([
    ...fields.map(({ codePath, field }) => [codePath, field] as const),
    ...fields.map(({ path, field }) => [path, field] as const),
  ]);
});

/** All fields that a path may mean: several if names are repeated, and an item of a list also without its place. */
export const groupByPaths = memoize((owner: TreeItem): ReadonlyMap<string, readonly PlacedField[]> => {
  const groups = new Map<string, PlacedField[]>();
  const add = (path: string, placed: PlacedField): void => void groups.set(path, [...(groups.get(path) ?? []), placed]);
  for (const placed of listPlacedFields(owner)) {
    const { field, path, parentId = '' } = placed;
    add(path, placed);
    const parent = indexPlacedFields(owner).get(parentId);
    if (parent && isItem(field) && field.name) add(`${parent.path}.${quoteName(field.name)}`, placed);
  }
  return groups;
});

/** Whether the field is identified by its place. */
const isItem = ({ arrayItem, subschema }: Field): boolean => Boolean(arrayItem || subschema);

/** Items with the same parent. A copied item comes behind the existing ones. */
export const listItemsBeside = (owner: TreeItem, { field, parentId }: PlacedField): readonly PlacedField[] =>
  isItem(field)
    ? listPlacedFields(owner).filter(
        (each) => each.parentId === parentId && isItem(each.field) && each.field.name === field.name,
      )
    : [];

export const indexPlacedFields = memoize(
  (owner: TreeItem): ReadonlyMap<Id, PlacedField> =>
    new Map(listPlacedFields(owner).map((placed) => [placed.field.id, placed])),
);
