import type { Container } from '../../model/container.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { listEntitiesAndViews } from '../../model/modelParts.ts';
import { digestStatement, digestValue, type Statement } from '../../model/sourceDigest.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import type { ModelParts } from '../reading/reader.ts';
import { areNamesWithoutCase, foldName } from '../sql/dialectNames.ts';
import { createNotedSearch, createSpeller, listNames } from './namesOfModel.ts';
import type { Joining } from './joining.ts';
import { note, placeOf, printOrigin, readNotes, type NotedSource } from '../reading/objectNotes.ts';
import { moveToContainers, type PlacedParts } from './placeParts.ts';
import { describeName } from './statements.ts';

// People move tables to other schemas, while the database still has them where they were. So the model notes that
// place. Otherwise such a table would be there twice after the next import.

const describeContainer = (container: Container): Statement => note('schema', getObjectName(container, 'technical'));

/** Where a database has its objects, by their ids. */
export const listSourceContainers = (parts: ModelParts): ReadonlyMap<Id, Statement> =>
  new Map(
    [...listEntitiesAndViews(parts), ...(parts.altered ?? [])].flatMap(({ id, bucketId = '' }) => {
      const container = indexById(parts.buckets).get(bucketId);
      return container ? [[id, describeContainer(container)] as const] : [];
    }),
  );

/** Puts the objects of a database into the containers that people have moved them to, or outside of all. */
export const followMoves = (
  model: Model,
  parts: ModelParts,
  { target, openContainerIds, source }: Pick<Joining, 'target' | 'openContainerIds' | 'source'>,
): PlacedParts => {
  const { buckets = [] } = parts;
  const findPlace = createPlaceFinder({ target, model }, parts, { source });
  const places = new Map(
    listEntitiesAndViews(parts).flatMap((item) => {
      const place = findPlace(item);
      return place ? [[item.id, place] as const] : [];
    }),
  );
  const outsideIds = new Set([...places].flatMap(([id, { container }]) => (container ? [] : id)));
  if (places.size === 0) return { parts, outsideIds };

  const placed = moveToContainers(parts, (id, item) => (places.has(item.id) ? places.get(item.id)?.container?.id : id));
  const used = new Set(listEntitiesAndViews(placed).map(({ bucketId }) => bucketId));
  // A schema that a person has emptied and removed doesn't come back.
  const isLeft = (container: Container): boolean =>
    used.has(container.id) || findHome({ target, model }, container) !== undefined;
  const added = new Set(
    [...places.values()].flatMap(({ container }) =>
      container && !indexById(buckets).has(container.id) ? container : [],
    ),
  );
  for (const { id } of added) openContainerIds.add(id);
  return { parts: { ...placed, buckets: [...buckets.filter(isLeft), ...added] }, outsideIds };
};

interface NewPlace {
  /** That of the parts, if they have it, too. None for an object that is in no container any more. */
  readonly container?: Container;
}

/** Creates a search for the place that an object was moved to. */
const createPlaceFinder = ({ target, model }: ModelOfTarget, parts: ModelParts, source: NotedSource) => {
  const { buckets = [] } = parts;
  // Where the model has none, objects are in that of the file, and not outside.
  const homes = new Map(
    buckets.map((container) => [container.id, (findHome({ target, model }, container) ?? container).id]),
  );
  const listKeys = (item: TreeItem, containerId: Id | undefined): readonly string[] =>
    listNames(item).map((name) => `${containerId} ${name}`);
  const findOwn = createOwnSearch({ target, model }, parts, source);
  // Those that people have renamed have left their names to others.
  const inModel = (item: TreeItem): TreeItem => findOwn(item)[0] ?? item;
  const taken = new Set(
    listEntitiesAndViews(parts).flatMap((item) => listKeys(inModel(item), homes.get(item.bucketId ?? ''))),
  );
  const present = new Set(listEntitiesAndViews(model).flatMap((item) => listKeys(item, item.bucketId)));

  return (item: TreeItem): NewPlace | undefined => {
    const home = homes.get(item.bucketId ?? '');
    const [own, ...others] = findOwn(item);
    const place = indexById(model.buckets).get(own?.bucketId ?? '');
    if (!own || place?.id === home || others.length > 0) return undefined;
    // Both the model and the database may have another object of this name.
    if (listKeys(item, home).some((key) => present.has(key))) return undefined;
    if (listKeys(own, place?.id).some((key) => taken.has(key))) return undefined;
    return place ? { container: buckets.find(({ id }) => homes.get(id) === place.id) ?? place } : {};
  };
};

/** Whether people have moved an object out of the container in which its database has it. */
export const isMovedAway = (model: Model, item: TreeItem): boolean => {
  const noted = readNotes(model, item.id, {}).find(placeOf('schema'));
  const container = indexById(model.buckets).get(item.bucketId ?? '');
  const names = container
    ? [...listNames(container).map(digestValue), readNotes(model, container.id, {}).find(placeOf('name'))]
    : [];
  return noted !== undefined && !names.includes(noted);
};

/**
 * Creates a check whether one of the files has an object of the model, by its name. A namesake in another schema is another
 * object.
 * @param isGathered whether all objects of the files get into one container
 */
export const createComingCheck = (
  { target, model }: ModelOfTarget,
  files: readonly ModelParts[],
  isGathered: boolean,
): ((item: TreeItem) => boolean) => {
  const homes = new Map(
    files.flatMap(({ buckets = [] }) => buckets.map((each) => [each.id, findHome({ target, model }, each)?.id])),
  );
  const read = new Set(homes.values());
  const found = files
    .flatMap(listEntitiesAndViews)
    .flatMap((item) =>
      listNames(item).map((name) => ({ name: foldName(target, name), home: homes.get(item.bucketId ?? '') })),
    );
  const byName = Map.groupBy(found, ({ name }) => name);
  return (item) => {
    const { bucketId } = item;
    const isHome = (home: Id | undefined): boolean =>
      home === bucketId || (!home && !read.has(bucketId)) || isGathered || isMovedAway(model, item);
    return listNames(item).some((name) => byName.get(foldName(target, name))?.some(({ home }) => isHome(home)));
  };
};

/** The model's container for that of a database, under any name. */
export const findHome = ({ target, model }: ModelOfTarget, container: Container): Container | undefined => {
  const { buckets = [] } = model;
  const name = getObjectName(container, 'technical');
  const names = listNames(container).join('.');
  return (
    // Two databases may have a schema of one name.
    buckets.find((own) => listNames(own).join('.') === names) ??
    buckets.find((own) => listNames(own).includes(name)) ??
    buckets.find(({ id }) => readNotes(model, id, {}).hasSaid(describeName(container))) ??
    buckets.find((own) => listNames(own).some((each) => foldName(target, each) === foldName(target, name)))
  );
};

/** Creates a search for the model's objects that come from this place. */
const createOwnSearch = ({ target, model }: ModelOfTarget, parts: ModelParts, source: NotedSource) => {
  const ignoresCase = areNamesWithoutCase(target);
  const spell = createSpeller(listEntitiesAndViews(parts), { ignoresCase });
  const spellContainer = createSpeller(parts.buckets ?? [], { ignoresCase });
  const listKeys = (item: TreeItem): readonly string[] => {
    const container = indexById(parts.buckets).get(item.bucketId ?? '');
    const schemas = container ? spellContainer(container) : [];
    return schemas.flatMap((schema) =>
      spell(item).map((each) =>
        [describeContainer(schema as Container), describeName(each)].map(digestStatement).join(' '),
      ),
    );
  };
  return createNotedSearch(model, {
    ...source,
    items: listEntitiesAndViews(model),
    incoming: listEntitiesAndViews(parts),
    place: placeOf('schema'),
    keyOf: (_, notes) => printOrigin(notes),
    listKeys,
  });
};
