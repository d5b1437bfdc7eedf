import { isEqual } from '../../common/records.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { isBlank, isRecord } from '../../model/objects.ts';
import { placeKeys, relationshipLinkKeys } from '../../model/propertyRoles.ts';
import { getFieldPaths } from '../../model/relationship.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { getItemById } from '../fieldIndex.ts';
import { isThere } from '../navigation.ts';
import { listLooseEnds } from '../references/looseEnds.ts';
import { withEdges } from '../relationships/edges.ts';
import { withRelationships } from '../relationships/fieldLinks.ts';
import type { ModelOfTarget } from './modelOfTarget.ts';

/** What a choice has changed, as it was before and after it. Both are models without all that it has left alone. */
export interface TriedChoice {
  readonly former: Partial<Model>;
  readonly left: Partial<Model>;
}

export const rememberChoice = (before: Model, after: Model): TriedChoice => ({
  former: takeChanged(before, after),
  left: takeChanged(after, before),
});

const takeChanged = (model: Model, other: Model): Partial<Model> => {
  const others = other as Values;
  return Object.fromEntries(
    Object.entries(model).flatMap(([key, value]: [string, unknown]) => {
      if (unconcerned.has(key) || (value === others[key] && typeof value === 'object')) return [];
      const list = others[key];
      if (!isRowList(value) || !isRowList(list)) return [[key, value]];
      return [[key, without(value, (row) => indexById(list).get(row.id) === row)]];
    }),
  );
};

/** Only moving an object changes what diagrams show of it. */
const unconcerned: ReadonlySet<string> = new Set(['diagramViews', 'decorativeSymbols', 'externalDefinitions']);

interface Return {
  /** The choices since the former value, the first of which has replaced it. */
  readonly tried: readonly TriedChoice[];
  /** The model before that value was chosen again. */
  readonly present: Model;
}

/**
 * Gives back what a choice has taken, wherever nothing new stands now. The given model is what the former value has made
 * of the present one by itself.
 */
export const giveBack = ({ target, model: made }: ModelOfTarget, { tried, present }: Return): Model => {
  const [first, ...others] = tried;
  if (!first) return made;

  const isTaken = (id: Id): boolean => getItemById(made, id) !== undefined;
  const give = ({ former, left }: TriedChoice, states: Pick<States, 'present' | 'made'>): Model =>
    giveBackValue({ former, left, ...states }, isTaken) as Model;
  const before = others.reduceRight((model, choice) => give(choice, { present: model, made: model }), present);
  const given = give(first, { present: before, made });
  const known = indexById(made.relationships);
  const sound = given.relationships?.flatMap((each) => {
    const ends = [...getFieldPaths(each.parentField), ...getFieldPaths(each.childField)];
    return ends.every((path) => isThere(given, path)) ? each : (known.get(each.id) ?? []);
  });
  const linked = sound ? withRelationships({ ...given, relationships: made.relationships ?? [] }, sound) : given;
  const model = withEdges({ target, model: linked });
  const [now, then] = [model, made].map((each) => listLooseEnds({ target, model: each }).length);
  return (now ?? 0) > (then ?? 0) ? made : model;
};

interface States {
  readonly former: unknown;
  readonly left: unknown;
  readonly present: unknown;
  readonly made: unknown;
}

type IsTaken = (id: Id) => boolean;

const giveBackValue = (states: States, isTaken: IsTaken, links = linkKeys): unknown => {
  const { former, left, present, made } = states;
  if (areAll(states, isRowList)) return giveBackRows(states, isTaken, links);
  if (!areAll(states, isRecord)) {
    // What was new may have gone with the other choice, such as a key in the table that a relationship was tried with.
    const isFree = isEqual(present, left) || (isBlank(made) && !isBlank(present));
    return isFree && !standsElsewhere(former, made, isTaken) ? former : made;
  }

  const keys = new Set([states.former, states.made].flatMap(Object.keys));
  return Object.fromEntries(
    [...keys].flatMap((key) => {
      const inside = {
        former: states.former[key],
        left: states.left[key],
        present: states.present[key],
        made: states.made[key],
      };
      const isMoved = key === 'referenceDiff' ? isOfDefinition : isTaken;
      const value = links.has(key)
        ? inside.made
        : giveBackValue(inside, isMoved, key === 'relationships' ? placeOfLine : links);
      return value === undefined ? [] : [[key, value]];
    }),
  );
};

/** The differences from a definition have the ids of its fields, which is no reason to leave them out. */
const isOfDefinition: IsTaken = () => false;

/** A field that was in the object may have been moved since. */
const standsElsewhere = (former: unknown, made: unknown, isTaken: IsTaken): boolean => {
  const own = collectIds(made);
  return [...collectIds(former)].some((id) => !own.has(id) && isTaken(id));
};

const giveBackRows = (
  { former, left, present, made }: StatesAs<readonly Row[]>,
  isTaken: IsTaken,
  links: ReadonlySet<string>,
): readonly Row[] => {
  const rows = made.flatMap((row) => {
    const [was, then, now] = [former, left, present].map((list) => indexById(list).get(row.id));
    // What the way back creates stands for what was there.
    if (was === then) return now ? row : [];
    return (
      (giveBackValue({ former: was, left: then, present: now, made: row }, isTaken, links) as Row | undefined) ?? []
    );
  });
  for (const [place, row] of former.entries()) {
    const [then, now, known] = [left, present, made].map((list) => indexById(list).get(row.id));
    // A difference that says what its definition says is dropped.
    const isGone = isTaken === isOfDefinition ? isEqual(then, now) : !then && !now;
    if (known || !isGone || standsElsewhere(row, undefined, isTaken)) continue;
    rows.splice(rows.findIndex(({ id }) => id === former[place - 1]?.id) + 1, 0, row);
  }
  return rows;
};

/** These follow from relationships, references and the places of objects. */
const linkKeys: ReadonlySet<string> = new Set([
  ...relationshipLinkKeys,
  ...placeKeys,
  'collectionIds',
  'definitionRefs',
]);
const placeOfLine: ReadonlySet<string> = new Set(['bucketId']);

type Values = Readonly<Record<string, unknown>>;
type Row = Values & { readonly id: Id };
type StatesAs<Value> = Readonly<Record<keyof States, Value>>;

const areAll = <Value>(states: States, is: (value: unknown) => value is Value): states is StatesAs<Value> =>
  Object.values(states).every(is);

const isRowList = (value: unknown): value is readonly Row[] =>
  Array.isArray(value) && value.every((row) => isRecord(row) && typeof row['id'] === 'string');
