import type { Field } from '../../../model/field.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { isOff, offWhen } from '../../writing/javaScript.ts';
import { findMember, isFlag, isNested, leftOut, listPaths, type Shape, type Stage } from './shape.ts';

// Whoever edits a field of a view means that one. All else in the query stays as it was written.

interface Projections {
  /** As it would be written anew. */
  readonly wanted: Stage;
  readonly stored: Stage;
  /** The fields that the stored one gives. */
  readonly given: Shape;
}

/** A projection with the stored expressions of the fields that have only got another name, or none. */
export const keepExpressions = (fields: Shape, { wanted, stored, given }: Projections): Stage => {
  if (Object.keys(stored).some((path) => path.includes('.'))) return wanted;

  const kept = fields.flatMap((field) => {
    const name = getNameInDatabase(field);
    const source = findSource(fields, given, field);
    const value = source && stored[source];
    // What takes over some of a document means the one of that name.
    if (value === undefined || !(name in wanted) || (source !== name && isNested(value))) return [];
    return [[name, offWhen(isOff(wanted[name]), isFlag(value) && source !== name ? `$${source}` : value)] as const];
  });
  return { ...wanted, ...Object.fromEntries(kept) };
};

interface OpenEnd {
  readonly stages: readonly Stage[];
  /** What they give. */
  readonly shape: Shape;
  /** What the projection behind them leaves out. */
  readonly exclusion: Stage;
  /** What the stored stages give with that. */
  readonly given: Shape;
  /** The expression of a field that the view has got since. */
  readonly write: (field: Field) => unknown;
}

/**
 * Stages that let documents through as they come, and what somebody has changed about those. A projection of the view's
 * fields would hide all that the model doesn't know. Nothing where it takes one.
 */
export const changeOpenEnd = (
  fields: Shape,
  { stages, shape, exclusion, given, write }: OpenEnd,
): readonly Stage[] | undefined => {
  const shown = fields.filter((field) => field['pipeline'] !== leftOut);
  const names = new Set(shown.map(getNameInDatabase));
  const added: Record<string, unknown> = {};
  const lostInside: string[] = [];
  for (const field of shown) {
    const name = getNameInDatabase(field);
    const source = findSource(shown, given, field) ?? findSource(shown, shape, field);
    const isExplained = field.refIdPath || field['pipeline'];
    const value = source ? `$${source}` : isExplained && write(field);
    if (!value && field.properties?.length) {
      const paths = listLost(field, findMember(shape, name), name);
      if (!paths) return undefined;
      lostInside.push(...paths);
    }
    if (value && value !== `$${name}`) added[name] = value;
  }

  const lost = shape.map(getNameInDatabase).filter((name) => !names.has(name));
  const present = new Set(listShown(shown));
  const hidden = [...listPaths(exclusion).filter((path) => !present.has(path)), ...lostInside];
  // Under another name, a document would have again what was left out of it.
  const links = Object.values(added).map((value) => (typeof value === 'string' ? value.slice(1) : ''));
  const isCut = (name: string): boolean => hidden.some((path) => path.startsWith(`${name}.`));
  if ([...Object.keys(added), ...links].some(isCut)) return undefined;

  const isLeft = (path: string): boolean => !lost.some((name) => path.startsWith(`${name}.`));
  const left = Object.fromEntries([...hidden.filter(isLeft), ...lost].map((path) => [path, 0]));
  return [
    ...stages,
    ...(Object.keys(added).length > 0 ? [{ $addFields: added }] : []),
    ...(Object.keys(left).length > 0 ? [{ $project: left }] : []),
  ];
};

const listShown = (fields: Shape, above = ''): readonly string[] =>
  fields.flatMap((field) => {
    const path = above + getNameInDatabase(field);
    return field.arrayItem
      ? listShown(field.properties ?? [], above)
      : [path, ...listShown(field.properties ?? [], `${path}.`)];
  });

/** What has been taken out of a document, or of those in an array. Nothing where more than that has changed. */
const listLost = (field: Field, source: Field | undefined, path: string): readonly string[] | undefined => {
  const [members = [], others = []] = [field.properties, source?.properties];
  const item = members[0];
  const otherItem = others[0];
  if (!item || !otherItem) return undefined;
  if (item.arrayItem) return members.length === 1 && others.length === 1 ? listLost(item, otherItem, path) : undefined;

  const kept = members.map((member) => {
    const name = getNameInDatabase(member);
    const same = findMember(others, name);
    return same && isSameContent(member, same) ? [] : listLost(member, same, `${path}.${name}`);
  });
  const lost = others.map(getNameInDatabase).filter((name) => !findMember(members, name));
  return kept.every((paths) => paths !== undefined)
    ? [...lost.map((name) => `${path}.${name}`), ...kept.flat()]
    : undefined;
};

/** The name under which a field of the view comes in: its own, or one that the view has no more. */
const findSource = (fields: Shape, given: Shape, field: Field): string | undefined => {
  const namesake = findMember(given, getNameInDatabase(field));
  if (namesake && isSameContent(field, namesake)) return getNameInDatabase(namesake);

  const source = given.find((each) => !findMember(fields, getNameInDatabase(each)) && isSameContent(field, each));
  return source && getNameInDatabase(source);
};

const isSameContent = (one: Field, other: Field): boolean => {
  const [members = [], others = []] = [one.properties, other.properties];
  return (
    one.refIdPath?.join() === other.refIdPath?.join() &&
    one['pipeline'] === other['pipeline'] &&
    members.length === others.length &&
    members.every((member, place) => {
      const same = others[place];
      return same && getNameInDatabase(member) === getNameInDatabase(same) && isSameContent(member, same);
    })
  );
};
