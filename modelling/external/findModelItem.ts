import type { Entity } from '../../model/entity.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { findItemByNames, isMeant } from '../names/namePaths.ts';

/** The steps of the path by which a definition remembers its place in its file: "#/shop/orders/properties/total". */
export const getRelativePathSteps = (fieldRelativePath: string | undefined): readonly string[] =>
  (fieldRelativePath ?? '').replace(/^#?\//, '').split('/').filter(Boolean);

/**
 * What a path of names leads to: a model definition, a container, something in a container or in none, and what is
 * inside of it.
 */
export const findModelItemByRelativePath = (model: Model, steps: readonly string[]): TreeItem | undefined => {
  const [first = '', ...rest] = steps;
  if (first === '') return undefined;

  return (
    (first === 'definitions' ? findItemByNames(model.definitions, rest) : undefined) ??
    findByBucketLevelPath(model, steps) ??
    findByCollectionLevelPath(model, allObjects(model), steps) ??
    model.decorativeSymbols?.find((symbol) => !symbol.bucketId && isCalled(symbol, first))
  );
};

/** The container, or what stands in it. Nothing stands in for a container when the path names none. */
const findByBucketLevelPath = (model: Model, steps: readonly string[]): TreeItem | undefined => {
  const [first = '', ...rest] = steps;
  const bucket = model.buckets?.find((candidate) => isCalled(candidate, first));
  if (!bucket || rest.length === 0) return bucket;

  const inside = [...(model.collections ?? []), ...(model.views ?? []), ...(model.decorativeSymbols ?? [])].filter(
    (item) => item.bucketId === bucket.id && !item['parentCollection'],
  );
  return findByCollectionLevelPath(model, inside, rest);
};

const allObjects = ({ collections = [], views = [], graphConnections = [] }: Model): readonly TreeItem[] => [
  ...collections,
  ...views,
  ...graphConnections,
];

/** An entity among these, one that is nested in it, or a field of it. */
const findByCollectionLevelPath = (
  model: Model,
  candidates: readonly TreeItem[],
  [step = '', ...rest]: readonly string[],
): TreeItem | undefined => {
  const called = candidates.filter((candidate) => isCalled(candidate, step));
  const isInside = rest.length === 0 || rest[0] === 'properties' || rest[0] === 'definitions';
  if (called.length === 0 || isInside) {
    return called.map((item) => findItemByNames(item, rest)).find((item) => item !== undefined);
  }

  const parents = new Set(called.map(({ id }) => id));
  const nested = (model.collections ?? []).filter(({ parentCollection = '' }) => parents.has(parentCollection));
  return findByCollectionLevelPath(model, nested, rest);
};

const isCalled = (item: TreeItem | Entity, step: string): boolean => {
  const { collectionName } = item;

  return isMeant({ name: typeof collectionName === 'string' && collectionName ? collectionName : item.name }, 0, step);
};
