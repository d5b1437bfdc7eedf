import { hasNestedEntities } from '../../config/features/features.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id, type IdPath, withIdsOf } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { pick, textOf } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import type { View } from '../../model/view.ts';
import { groupByParent } from '../entities/nesting.ts';
import { getNewEntity, getEmptyDefinitions } from '../items/newEntities.ts';
import { reorganizeCompositeKeys } from '../keys/compositeKeys.ts';
import { createNameChecker } from '../names/uniqueNames.ts';
import { joinFields } from '../relationships/joinFields.ts';
import { convertFieldTypes } from '../typeMapping/convertTypes.ts';
import {
  addForeignKeys,
  findKeyBeside,
  getNames,
  hasKey,
  type KeyMaking,
  type Link,
  type Table,
} from './foreignKeys.ts';
import { getMadeId, getValuesId } from './madeIds.ts';
import { copyAs, createUnfolder, type FindColumn, type Unfolded } from './unfold.ts';

export interface Normalization extends Partial<Normalized>, KeyMaking {
  readonly model: Model;
  /**
   * Whether a document that is used only once takes the key of its holder, if the holder has one and the document has
   * none.
   */
  readonly invertsDocuments?: boolean | undefined;
  /** Documents and arrays stay in the columns that it finds. */
  readonly findColumn?: FindColumn | undefined;
}

interface Normalized {
  readonly collections: readonly Entity[];
  readonly definitions: readonly Definition[];
  readonly relationships: readonly RelationshipRecord[];
  readonly views: readonly View[];
}

/**
 * Removes nesting: each document and each array becomes an entity, joined to its holder by a foreign key. An array of
 * foreign keys becomes a junction entity, and an entity nested in another shares its key. A definition becomes only one
 * entity however often it is used, so types that contain themselves are possible. New items get ids made from those of
 * their sources, so that a derived model finds them again at the next update.
 */
export const normalize = (normalization: Normalization): Normalized => {
  const { target, model, collections = [], definitions = [], relationships = [], views = [] } = normalization;
  const unfold = createUnfolder(collections, definitions, normalization.findColumn);
  const { tables, links, findNewPath } = splitIntoTables(normalization, unfold);

  const repoint = (end: RelationshipRecord['parentField']): readonly IdPath[] => getFieldPaths(end).map(findNewPath);
  const updateShownPath = (field: Field): Field =>
    field.refType === 'collectionReference' && field.refIdPath
      ? { ...field, refIdPath: findNewPath(field.refIdPath) }
      : field;
  const kept = relationships.map((relationship) => {
    if (relationship.level === 'entity') return relationship;

    const parentField = repoint(relationship.parentField);
    const childField = repoint(relationship.childField);
    const parentCollection = parentField[0]?.[0] ?? relationship.parentCollection;
    const childCollection = childField[0]?.[0] ?? relationship.childCollection;
    return { ...relationship, parentField, childField, parentCollection, childCollection };
  });

  const ends = addForeignKeys(normalization, { tables, links, relationships: kept });
  const entities = reorganizeCompositeKeys(
    target,
    tables.map(({ entity, fields }) => ({ ...entity, properties: fields })),
  );
  const named = { ...model, collections: entities };

  return {
    collections: entities,
    definitions: [],
    views: mapList(views, (view) => mapFieldsBelow(view, updateShownPath)),
    relationships: [
      ...kept,
      ...ends.flatMap(({ id, ...end }) => withIdsOf(id, () => joinFields({ target, model: named, ...end }))),
    ],
  };
};

const splitIntoTables = (normalization: Normalization, unfold: (holder: TreeItem) => readonly Unfolded[]) => {
  const { target, collections = [] } = normalization;
  const createEntity = createEntityMaker(normalization);
  const sources = new Map<Id, { readonly holder: TreeItem; readonly table: Table }>();
  const links: Link[] = [];
  const pathsByField = new Map<Id, IdPath>();

  const addTable = (holder: TreeItem, entity: Entity): Table => {
    const fields: Field[] = [];
    let findName: ((name: string) => string) | undefined;
    const nameKey = (name: string): string => {
      findName ??= createNameChecker({ fieldKeyword: 'name', siblings: [...fields], ignoresCase: true });
      return findName(name);
    };
    const table = { entity, fields, nameKey, isMade: entity.id !== holder.id };
    sources.set(holder.id, { holder, table });
    return table;
  };
  const tableOf = (holder: TreeItem, above: Table): Table =>
    sources.get(holder.id)?.table ?? addTable(holder, createEntity(holder, above.entity));

  for (const entity of collections)
    addTable(entity, { ...entity, definitions: getEmptyDefinitions(getAssociatedId('definitions', entity.id)) });
  // The loop also reaches the tables that it adds.
  for (const { holder, table } of sources.values()) {
    const makeUnique = createNameChecker({ fieldKeyword: 'name', siblings: [] });
    for (const unfolded of unfold(holder)) {
      const { field, nested, holdsValues } = unfolded;
      const idHere = (): Id => getAssociatedId(field.id, table.entity.id);
      if (nested) {
        const made = tableOf(nested, table);
        links.push(toLink(unfolded, { id: idHere(), holder: table, made }));
        // Links to the list now lead to its values.
        const [value] = nested.properties ?? [];
        if (holdsValues && value) pathsByField.set(field.id, [made.entity.id, value.id]);
        continue;
      }
      // The fields of a definition may be copied to several entities.
      const id = pathsByField.has(field.id) ? idHere() : field.id;
      const [whole = field] = field.properties ? convertFieldTypes({ from: target, to: target }, [field]) : [];
      table.fields.push({
        ...copyAs(id, whole),
        ...pick(field, ['_fallbackType']),
        name: makeUnique(field.name ?? ''),
      });
      pathsByField.set(id, [table.entity.id, id]);
    }
  }
  const tables = [...sources.values()].map(({ table }) => table);
  const findNewPath = (path: IdPath): IdPath => {
    const id = path.at(-1) ?? '';
    const copies = path.flatMap((holder) => {
      const table = sources.get(holder)?.table;
      return table ? [pathsByField.get(getAssociatedId(id, table.entity.id))] : [];
    });
    return copies.findLast((copy) => copy !== undefined) ?? pathsByField.get(id) ?? path;
  };

  return {
    tables,
    links: [...linkNestedEntities(normalization, tables), ...(normalization.invertsDocuments ? invert(links) : links)],
    /** Returns the new path of a field. */
    findNewPath,
  };
};

/** Names need to be unique within their container only. */
const createEntityMaker = ({ target, collections = [], definitions = [], former = [] }: Normalization) => {
  const present = indexById(collections);
  const made = former.filter(({ id }) => !present.has(id));
  const stillMade = made.length > 0 ? listMadeIds([...collections, ...definitions]) : new Set<Id>();
  const known = Map.groupBy(
    made.filter(({ id }) => stillMade.has(id)),
    ({ bucketId }) => bucketId,
  );
  const namers = new Map(
    [...Map.groupBy(collections, ({ bucketId }) => bucketId)].map(([bucketId, siblings]) => {
      const among = { siblings, known: known.get(bucketId) ?? [] };
      return [bucketId, { name: createNamer('collectionName', among), code: createNamer('code', among) }];
    }),
  );

  return (holder: TreeItem, above: Entity): Entity => {
    const id = getMadeId(holder.id);
    const namer = namers.get(above.bucketId);
    const collectionName = namer?.name(id, holder.name ?? above.collectionName);
    const data = {
      ...pick(holder, ['description']),
      ...pick(above, ['bucketId']),
      collectionName,
      code: namer?.code(id, holder.code || (collectionName ?? '')),
      normalizationSourceFieldId: holder.id,
    };
    return withIdsOf(getAssociatedId('entity', holder.id), () => getNewEntity({ target, data }));
  };
};

/** The ids of all entities that can be made of these items and their content. */
const listMadeIds = (items: readonly TreeItem[]): ReadonlySet<Id> =>
  new Set(
    items.flatMap((item): readonly Id[] => {
      const { id, properties = [], definitions } = item;
      if (properties.length === 0 && !definitions) return [];
      return [
        ...[id, getValuesId(id)].map(getMadeId),
        ...listMadeIds([...properties, ...(definitions?.properties ?? [])]),
      ];
    }),
  );

interface Among {
  readonly siblings: readonly Entity[];
  readonly known: readonly TreeItem[];
}

/**
 * Creates a function that names new entities. A known entity keeps its name, which may have got a number, as long as
 * its source has the same name.
 */
const createNamer = (fieldKeyword: 'collectionName' | 'code', { siblings, known }: Among) => {
  const getFreeName = createNameChecker({ fieldKeyword, siblings: [...siblings, ...known], ignoresCase: true });
  const taken = new Set(siblings.map((sibling) => sibling[fieldKeyword]));
  const knownIds = new Map(known.map((each) => [each[fieldKeyword], each.id]));
  return (id: Id, wanted: string): string => {
    const name = textOf(indexById(known).get(id)?.[fieldKeyword]) ?? '';
    // Where "street_1" is taken, the next number is used.
    const isTaken = taken.has(wanted) || (knownIds.get(wanted) ?? id) !== id;
    const isNamedSo =
      [name, withoutNumber(name)].includes(wanted) || (isTaken && withoutNumber(name) === withoutNumber(wanted));
    return name !== '' && isNamedSo && !taken.has(name) ? name : getFreeName(wanted);
  };
};

const withoutNumber = (name: string): string => name.replace(/_\d+$/, '');

const toLink = (
  { field, isRepeated, holdsValues }: Unfolded,
  { id, holder, made }: { readonly id: Id; readonly holder: Table; readonly made: Table },
): Link => {
  const { name, code, required = false } = field;
  // The new entity has the description of its definition.
  const description = textOf(field.refDescription);

  return isRepeated
    ? { id, kind: holdsValues ? 'values' : 'items', parent: holder, child: made, prefix: getNames(holder) }
    : { id, kind: 'document', parent: made, child: holder, prefix: { name, code }, required, description };
};

const invert = (links: readonly Link[]): readonly Link[] => {
  const uses = Map.groupBy(links, ({ kind, parent, child }) => (kind === 'document' ? parent : child));

  return links.map((link) => {
    const { id, kind, parent: document, child: holder, required } = link;
    const isOwn = kind === 'document' && document.isMade && uses.get(document)?.length === 1;
    return isOwn && hasKey(holder) && !hasKey(document) && !findKeyBeside(link)
      ? { id, kind: 'part', parent: holder, child: document, prefix: getNames(holder), required }
      : link;
  });
};

/**
 * Joins nested entities with their parents, where the target doesn't nest. Parents come first, since their keys are
 * copied.
 */
const linkNestedEntities = ({ target, collections = [] }: Normalization, tables: readonly Table[]): readonly Link[] => {
  if (hasNestedEntities(target)) return [];

  const children = groupByParent(collections);
  const byId = new Map(tables.map((table) => [table.entity.id, table]));
  const nested = new Set([...children.values()].flat().map(({ id }) => id));
  const parents = new Set([...children.keys()].filter((id) => !nested.has(id)));
  for (const id of parents) for (const child of children.get(id) ?? []) parents.add(child.id);

  return [...parents].flatMap((parentId) =>
    (children.get(parentId) ?? []).flatMap(({ id }): readonly Link[] => {
      const parent = byId.get(parentId);
      const child = byId.get(id);
      return parent && child
        ? [{ id: getAssociatedId(id, parentId), kind: 'part', parent, child, prefix: getNames(parent) }]
        : [];
    }),
  );
};
