import { memoize } from '../../../../../common/memoize.ts';
import type { Entity } from '../../../../../model/entity.ts';
import type { Field, TreeItem } from '../../../../../model/field.ts';
import type { Id } from '../../../../../model/ids.ts';
import { indexById } from '../../../../../model/indexById.ts';
import { mapList } from '../../../../../model/lists.ts';
import type { Model } from '../../../../../model/model.ts';
import { omit } from '../../../../../model/objects.ts';
import { convertReferenceToAttribute } from '../../../../../modelling/convert/references.ts';
import { findFieldById, indexFields } from '../../../../../modelling/fieldIndex.ts';
import { getNameInDatabase, nameInSmallLetters } from '../../../../../modelling/items/idToNames.ts';
import { getFieldNameHelper } from '../../../../../modelling/keys/keyFieldNames.ts';
import { isReference } from '../../../../../modelling/navigation.ts';
import { type Delta, replaceVersion, sortChanges } from '../../../../delta/delta.ts';
import { findFreeName, getTakenNames } from '../../../../delta/madeUpNames.ts';
import { isItemActivated } from '../../../../writing/deactivated.ts';
import { describeObject } from '../../describeTable.ts';
import { nameFully } from '../../order.ts';
import type { DdlJob } from '../../provider.ts';
import { trimmedText } from '../../values.ts';
import { freeSchemaNames } from '../common/interimModels.ts';
import type { Jobs } from '../common/jobs.ts';
import { freeNamesForNew } from '../common/freedNames.ts';

/** The columns that have moved to another place in the model, while the database has their values where they were. */
export interface MovedColumns {
  /** Each with its new place: `shop.orders.street (now shop.addresses.street)`. */
  readonly names: readonly string[];
  /** The tables that go with them. */
  readonly tables: readonly string[];
  /** Deletes them where they were, once all the rest has changed. */
  readonly delta: Delta;
}

/**
 * Divides the change: what has moved stays where it was until a person has copied its values, since no statement does
 * that.
 */
export const keepMovedColumns = (
  job: DdlJob,
  { jobs, delta }: { readonly jobs: Jobs; readonly delta: Delta },
): { readonly delta: Delta; readonly moved?: MovedColumns } => {
  const { old, new: present, containers, entities } = delta;
  const moved = findMoved(job, delta);
  if (moved.size === 0) return { delta };

  const { buckets = [], collections = [], views = [] } = present;
  const now = indexById(collections);
  const gone = entities.old.filter(({ id }) => moved.has(id) && !now.has(id));
  const homes = sortChanges(containers).deleted.filter(({ id }) => gone.some(({ bucketId }) => bucketId === id));
  // A type that is gone leaves the plain one behind.
  const withType = (field: Field): Field =>
    isReference(field) &&
    !indexById(delta.definitions.new).has(field.ref ?? '') &&
    indexById(delta.definitions.old).has(field.ref ?? '')
      ? convertReferenceToAttribute(job.target, field, old)
      : field;
  const keepColumns = (entity: Entity): Entity => {
    const { properties: siblings = [] } = entity;
    const columns = (moved.get(entity.id) ?? []).map((field) =>
      withType(freeName(field, 'name', { siblings, model: present })),
    );
    return columns.length > 0 ? { ...entity, properties: [...siblings, ...columns] } : entity;
  };
  const keepTable = (entity: Entity): Entity => {
    const siblings = [...collections, ...views].filter(({ bucketId }) => bucketId === entity.bucketId);
    const properties = (entity.properties ?? []).map(withType);
    return { ...freeName(entity, 'collectionName', { siblings, model: present }), properties };
  };
  // Names of keys may be in the way, too.
  const model = freeNamesForNew(jobs, {
    ...job,
    model: {
      ...present,
      buckets: [...buckets, ...homes.map(freeSchemaNames(present))],
      collections: [...mapList(collections, keepColumns), ...gone.map(keepTable)],
    },
  });
  const choose = (items: readonly Entity[] = []): readonly Entity[] => items.filter(({ id }) => moved.has(id));
  const none = { old: [], new: [] };
  return {
    delta: replaceVersion(delta, 'new', model, delta.definitions.new),
    moved: {
      tables: gone.map((entity) =>
        nameFully(describeObject({ ...job, model }, indexById(model.collections).get(entity.id) ?? entity)),
      ),
      names: nameMoved(job, { old: model, new: present, entities }, moved),
      delta: {
        old: model,
        new: present,
        containers: { old: (model.buckets ?? []).filter(({ id }) => indexById(homes).has(id)), new: [] },
        entities: { old: choose(model.collections), new: choose(collections) },
        views: none,
        relationships: none,
        definitions: none,
      },
    },
  };
};

/** The moved columns of each table, as it was. */
type Moved = ReadonlyMap<Id, readonly Field[]>;

const findMoved = (job: DdlJob, { old, entities }: Delta): Moved => {
  const [before, now] = [indexById(entities.old), indexById(entities.new)];
  return new Map(
    entities.old.flatMap((entity) => {
      const present = indexById(now.get(entity.id)?.properties);
      const isNewIn = ({ id }: Entity, field: Field): boolean => {
        const known = before.get(id);
        return known === entity || !known || !findFieldById(known, field.id);
      };
      const columns = (entity.properties ?? []).filter(
        (field) =>
          !present.has(field.id) &&
          isItemActivated(field) &&
          // Computed ones have no values of their own.
          !trimmedText(field.expression) &&
          findHomes(entities.new)
            .get(field.id)
            ?.some((home) => isNewIn(home, field)),
      );
      const isThere = columns.length > 0 && describeObject({ ...job, model: old }, entity).isActivated;
      return isThere ? [[entity.id, columns] as const] : [];
    }),
  );
};

/** The tables that have a field of this id, also inside of a column. */
const findHomes = memoize((entities: readonly Entity[]): ReadonlyMap<Id, readonly Entity[]> => {
  const homes = entities.flatMap((entity) => [...indexFields(entity).keys()].map((id) => [id, entity] as const));
  return new Map([...Map.groupBy(homes, ([id]) => id)].map(([id, found]) => [id, found.map(([, entity]) => entity)]));
});

/** By the time that a person copies the values, the old table has its new name. */
const nameMoved = (
  job: DdlJob,
  { old, new: model, entities }: Pick<Delta, 'old' | 'new' | 'entities'>,
  moved: Moved,
): readonly string[] =>
  (old.collections ?? []).flatMap((entity) => {
    const own = indexById(moved.get(entity.id));
    const left = (entity.properties ?? []).filter(({ id }) => own.has(id));
    return left.map((field) => {
      const home = findHomes(entities.new).get(field.id)?.at(-1);
      const fields = home?.properties;
      const place = getFieldNameHelper({ fields, keyId: field.id, model, nameOf: getNameInDatabase });
      const now = home && `${nameFully(describeObject({ ...job, model }, home))}.${place}`;
      const before = nameFully(describeObject({ ...job, model: old }, entity));
      return `${before}.${getNameInDatabase(field)} (now ${now})`;
    });
  });

/** With another name if something new has that. */
const freeName = <Item extends TreeItem>(
  item: Item,
  keyword: 'name' | 'collectionName',
  { siblings, model }: { readonly siblings: readonly TreeItem[]; readonly model: Model },
): Item => {
  const name = getNameInDatabase(item);
  const taken = siblings.map(nameInSmallLetters);
  return taken.includes(name.toLowerCase())
    ? ({
        ...omit(item, ['code']),
        [keyword]: findFreeName(`deleted_${name}`, [...taken, ...getTakenNames(model)]),
      } as Item)
    : item;
};
