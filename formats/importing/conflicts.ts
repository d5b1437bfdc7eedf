import { createCancellation } from '../../common/cancellation.ts';
import type { TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { createConstraintNamer } from '../../modelling/names/constraintNames.ts';
import { createNamer } from '../../modelling/names/freeNames.ts';
import {
  createNameFinder,
  createOriginFinder,
  createSpeller,
  withNamesOf,
  withoutRepeatedCode,
} from './namesOfModel.ts';
import { createMatcher, type Naming, pair } from './findPartners.ts';
import type { Edit } from './keepValues.ts';
import type { NotedSource } from '../reading/objectNotes.ts';
import type { NamingConvention } from '../../modelling/names/conventions/namingOptions.ts';

export type Strategy = 'merge' | 'replace' | 'keepBoth';
export type ConflictLevel = 'container' | 'entity' | 'view' | 'definition';

/** An imported object that has the name of one in the model. */
export interface Conflict {
  readonly level: ConflictLevel;
  readonly name: string;
  /** For a container: objects in it that the import doesn't bring again. Replacing the container would remove them. */
  readonly onlyInModel?: readonly string[];
}

export interface ConflictAnswer {
  readonly strategy: Strategy;
  readonly applyToAll: boolean;
}

export type ChooseStrategy = (conflict: Conflict) => Promise<Strategy>;

/**
 * Asks about each conflict of an import, until an answer is meant for all conflicts of its level. The answer for all
 * containers also applies to the objects in them, but not to definitions, which are in none. No answer cancels the import.
 */
export const createStrategyChooser = (
  ask: (conflict: Conflict) => Promise<ConflictAnswer | undefined>,
): ChooseStrategy => {
  const remembered = new Map<ConflictLevel, Strategy>();

  return async (conflict) => {
    const ofContainers = conflict.level === 'definition' ? undefined : remembered.get('container');
    const known = remembered.get(conflict.level) ?? ofContainers;
    if (known) return known;

    const answer = await ask(conflict);
    if (!answer) throw createCancellation();
    if (answer.applyToAll) remembered.set(conflict.level, answer.strategy);
    return answer.strategy;
  };
};

/** The decision on an imported object: it is new to the model, or it is merged into `existing` or replaces it. */
export interface Decision<Item> {
  readonly item: Item;
  readonly existing?: Item;
  /** The content of `existing`, with its fields arranged as in the file. `item` is paired and merged with this. */
  readonly arranged?: TreeItem;
  readonly strategy?: Exclude<Strategy, 'keepBoth'>;
  /** Values of people that the file may replace. */
  readonly edits?: readonly Edit[];
  /** Whether the file says something new of the primary key. */
  readonly isKeyNew?: boolean;
  /** Whether its source tells all sizes of its types, so that one that isn't said any more is over. */
  readonly tellsSizes?: boolean;
}

interface Level<Item> extends Pick<NotedSource, 'source'>, Pick<Naming, 'ignoresCase'> {
  /** It knows what the objects are called in their sources. */
  readonly model: Model;
  readonly existing: readonly Item[];
  readonly incoming: readonly Item[];
  readonly convention: NamingConvention;
  readonly choose: (existing: Item, item: Item) => Strategy | Promise<Strategy>;
}

/**
 * Finds the conflicts among objects of one kind, container by container. A few formats have lasting ids, all others are
 * compared by name. New objects get free names.
 */
export const decide = async <Item extends TreeItem>(level: Level<Item>): Promise<readonly Decision<Item>[]> => {
  const { model, source, existing, incoming, convention, ignoresCase, choose } = level;
  const keyOf = (item: Item): string => `${getGroup(item)} ${getObjectName(item, convention.displayName)}`;
  const findRenamed = createNameFinder({ existing, incoming, groupOf: getGroup, ignoresCase });
  const findOrigin = createOriginFinder(model, existing, {
    source,
    incoming,
    groupOf: getGroup,
    spell: createSpeller(incoming, { ignoresCase }),
  });
  const origins = incoming.map(findOrigin);
  const known = incoming.map((item, index) => withNamesOf(origins[index] ?? findRenamed(item), item));
  const owns = new Map<Item, Item>();
  const taken = new Set<Item>();
  const own = (item: Item, owner: Item | undefined): void => {
    const isOther = owner?.id !== item.id && indexById(incoming).has(owner?.id ?? '');
    if (!owner || isOther || taken.has(owner)) return;
    owns.set(item, owner);
    taken.add(owner);
  };
  // People may have given an object the name that another one has.
  for (const [index, item] of known.entries()) own(item, origins[index]);
  const renamed = known.filter((item, index) => item !== incoming[index] && !owns.has(item));
  const unread = existing.filter((item) => !indexById(incoming).has(item.id) && !taken.has(item));
  for (const [owner, item] of pairByBothNames(unread, renamed)) own(item, owner);
  const takenNames = new Map([...taken].map((own) => [keyOf(own), own]));
  const findNamesake = createMatcher(
    existing.filter((own) => !taken.has(own)),
    known,
    keyOf,
  );
  const makeUnique = createNamers(existing, convention);
  const nameConstraints = createConstraintNamer(model);
  const nameNew = (item: Item): Item => {
    const named = makeUnique(item);
    // A person has given another object the name that this one has in the source.
    const namesake = !item.code && named !== item ? takenNames.get(keyOf(item)) : undefined;
    const isFree = namesake && getObjectName(namesake, 'technical') !== getObjectName(item);
    return isFree ? { ...named, code: getObjectName(item) } : named;
  };

  const decisions: Decision<Item>[] = [];
  for (const [index, item] of incoming.entries()) {
    const named = known[index] ?? item;
    const rival = owns.get(named) ?? findNamesake(named);
    const strategy = rival ? await choose(rival, item) : 'keepBoth';
    decisions.push(
      strategy === 'keepBoth'
        ? { item: rival ? nameConstraints(makeUnique(item)) : nameNew(item) }
        : { item: withoutRepeatedCode(rival, named), existing: rival, strategy },
    );
  }
  return decisions;
};

/** Two objects may be shown under one name. */
const pairByBothNames = <Item extends TreeItem>(existing: readonly Item[], renamed: readonly Item[]) => {
  const keyOf = (item: Item): string =>
    [getGroup(item), getObjectName(item), getObjectName(item, 'technical')].join(' ');
  return pair(existing, renamed, keyOf);
};

const getGroup = (item: TreeItem): string => String(item.bucketId ?? '');

const createNamers = <Item extends TreeItem>(
  existing: readonly Item[],
  convention: NamingConvention,
): ((item: Item) => Item) => {
  const groups = Map.groupBy(existing, getGroup);
  const namers = new Map<string, (item: Item) => Item>();

  return (item) => {
    // Nested entities with the same name have different parents.
    if (item.parentCollection) return item;

    const group = getGroup(item);
    const name =
      namers.get(group) ??
      createNamer('collectionName' in item ? 'collectionName' : 'name', groups.get(group), convention);
    namers.set(group, name);
    return name(item);
  };
};
