import type { Changes, Delta, Versions } from '../../formats/delta/delta.ts';
import type { DeltaToWrite, Difference } from '../../formats/delta/nodes.ts';
import type { Definition, Definitions } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import type { Comparison } from '../visual/comparison.ts';
import { findFollowers } from './findFollowers.ts';

export interface DeltaOptions {
  readonly ignoreOrder?: boolean | undefined;
}

/** What has become of the left model on the way to the right one. */
export const findChanges = (comparison: Comparison, { ignoreOrder = false }: DeltaOptions = {}): DeltaToWrite => {
  const models = { old: comparison.left.model, new: comparison.right.model };
  const differences = gatherDifferences(comparison, ignoreOrder);
  for (const [id, difference] of findFollowers(models, differences)) differences.set(id, difference);

  const compare = <Item extends Identified>(getItems: (model: Model) => readonly Item[] | undefined): Changes<Item> =>
    listChanges({ old: getItems(models.old) ?? [], new: getItems(models.new) ?? [] }, differences);
  const delta: Delta = {
    ...models,
    containers: compare(({ buckets }) => buckets),
    entities: compare(({ collections }) => collections),
    views: compare(({ views }) => views),
    relationships: compare(({ relationships }) => relationships),
    definitions: compare(listDefinitions),
  };
  return { target: comparison.target, delta, differences };
};

interface Identified {
  readonly id: Id;
}

/** By object: those of its fields are among its own. Objects only stand in containers, fields also in an order. */
const gatherDifferences = ({ left, right, differences }: Comparison, ignoreOrder: boolean): Map<Id, Difference> => {
  const blocks = new Set([left, right].flatMap(({ model }) => listBlocks(model).map(({ id }) => id)));
  const found = new Map<Id, Difference>();
  for (const { path, types, properties, left: before, right: now } of differences) {
    const isPlaced = path.length > 1 ? !ignoreOrder : before?.['bucketId'] !== now?.['bucketId'];
    const isNoticed = types.some((type) => type !== 'moved' || isPlaced);
    const own = blocks.has(path[1] ?? '') ? path.slice(2) : path;
    const [id, ...below] = own;
    if (!id || !isNoticed) continue;

    const { keywords = [], fieldIds = [] } = found.get(id) ?? {};
    found.set(id, {
      keywords: below.length > 0 ? keywords : properties.map(({ keyword }) => keyword),
      fieldIds: new Set([...fieldIds, ...below.slice(-1)]),
    });
  }
  return found;
};

const listBlocks = ({ definitions, externalDefinitions, collections = [] }: Model): readonly Definitions[] =>
  [definitions, externalDefinitions, ...collections.map((entity) => entity.definitions)].filter(
    (block) => block !== undefined,
  );

const listDefinitions = (model: Model): readonly Definition[] =>
  listBlocks(model).flatMap(({ properties = [] }) => properties);

const listChanges = <Item extends Identified>(
  lists: Versions<readonly Item[]>,
  differences: ReadonlyMap<Id, Difference>,
): Changes<Item> => {
  const [before, now] = [indexById(lists.old), indexById(lists.new)];
  return {
    old: lists.old.filter(({ id }) => differences.has(id) || !now.has(id)),
    new: lists.new.filter(({ id }) => differences.has(id) || !before.has(id)),
  };
};
