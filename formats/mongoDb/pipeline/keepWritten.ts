import { parseMarkedJson } from '../../../common/bson/longNumbers.ts';
import type { Field } from '../../../model/field.ts';
import { isRecord, omit, textOf } from '../../../model/objects.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { isOff, offWhen } from '../../writing/javaScript.ts';
import { findMember, isFlag, isNested, leftOut, type Shape, type Stage } from './shape.ts';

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
}

/**
 * Stages that let documents through as they come, and what somebody has changed about those. A projection of the view's
 * fields would hide all that the model doesn't know. Nothing where it takes one.
 */
export const changeOpenEnd = (
  fields: Shape,
  { stages, shape, exclusion, given }: OpenEnd,
): readonly Stage[] | undefined => {
  const shown = fields.filter((field) => field['pipeline'] !== leftOut);
  const names = new Set(shown.map(getNameInDatabase));
  const added: Record<string, unknown> = {};
  for (const field of shown) {
    const name = getNameInDatabase(field);
    const source = findSource(shown, given, field) ?? findSource(shown, shape, field);
    const expression = textOf(field['pipeline']);
    const value = source ? `$${source}` : expression && ([parseMarkedJson(expression)].find(isRecord) ?? expression);
    const isUnknown = !field.refIdPath && !field.properties?.length;
    if (!value && !isUnknown) return undefined;
    if (value && value !== `$${name}`) added[name] = value;
  }

  const lost = shape.map(getNameInDatabase).filter((name) => !names.has(name));
  const left = { ...omit(exclusion, [...names]), ...Object.fromEntries(lost.map((name) => [name, 0])) };
  const isCut = (name: string): boolean => Object.keys(left).some((path) => path.startsWith(`${name}.`));
  if ([...lost, ...Object.keys(added)].some(isCut)) return undefined;
  return [
    ...stages,
    ...(Object.keys(added).length > 0 ? [{ $addFields: added }] : []),
    ...(Object.keys(left).length > 0 ? [{ $project: left }] : []),
  ];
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
