import type { Field } from '../../../model/field.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { isOff, offWhen } from '../../writing/javaScript.ts';
import { findMember, isFlag, isNested, leftOut, listPaths, type Shape, type Stage } from './shape.ts';

// An edit of a view's field changes only that field in the pipeline. The rest stays as somebody has written it.

interface Projections {
  /** The projection as it would be generated from the fields. */
  readonly wanted: Stage;
  readonly stored: Stage;
  /** The fields that the stored projection gives. */
  readonly given: Shape;
}

/** The wanted projection, with the stored expressions of all fields that were only renamed or haven't changed. */
export const reuseExpressions = (fields: Shape, { wanted, stored, given }: Projections): Stage =>
  Object.fromEntries(
    Object.entries(wanted).flatMap(([name, value]) => {
      const field = findMember(fields, name);
      const source = field && findSource(fields, given, field);
      const own = Object.entries(stored).filter(([path]) => path.split('.')[0] === source);
      // An expression that takes over parts of a document only works under that document's own name.
      const isBound = own.some(([path, expression]) => path !== source || isNested(expression));
      if (own.length === 0 || (isBound && source !== name) || hasCommentInside(value)) return [[name, value]];

      return own.map(([path, expression]) => {
        const kept = isFlag(expression) && source !== name ? `$${source}` : expression;
        return [source === name ? path : name, offWhen(isOff(value), kept)];
      });
    }),
  );

const hasCommentInside = (value: unknown): boolean =>
  !isOff(value) &&
  value !== null &&
  typeof value === 'object' &&
  Object.values(value).some((member) => isOff(member) || hasCommentInside(member));

interface UnprojectedStages {
  readonly stages: readonly Stage[];
  /** The fields that these stages give. */
  readonly shape: Shape;
  /** The fields that the projection behind them leaves out. */
  readonly exclusion: Stage;
  /** The fields that the stages and that projection give together. */
  readonly given: Shape;
  /** Writes the expression of a field that was added to the view. */
  readonly write: (field: Field) => unknown;
}

/**
 * For pipelines that let documents through without listing their fields: adds stages for what somebody has changed. A
 * full projection would hide all fields that the model doesn't know. Returns nothing where only such a projection can
 * express the change.
 */
export const appendFieldChanges = (
  fields: Shape,
  { stages, shape, exclusion, given, write }: UnprojectedStages,
): readonly Stage[] | undefined => {
  const shown = fields.filter((field) => field.pipeline !== leftOut);
  const names = new Set(shown.map(getNameInDatabase));
  const added: Record<string, unknown> = {};
  const lostInside: string[] = [];
  for (const field of shown) {
    const name = getNameInDatabase(field);
    const source = findSource(shown, given, field) ?? findSource(shown, shape, field);
    const isExplained = field.refIdPath || field.pipeline;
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
  // Under another name, the document would have the fields again that were left out of it.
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

/**
 * The paths of the fields that were removed from a document, or from those in an array. Nothing if more than that has
 * changed.
 */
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

/** The name of the incoming field that this field shows: the same name, or one that the view no longer has. */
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
    one.pipeline === other.pipeline &&
    members.length === others.length &&
    members.every((member, place) => {
      const same = others[place];
      return same && getNameInDatabase(member) === getNameInDatabase(same) && isSameContent(member, same);
    })
  );
};
