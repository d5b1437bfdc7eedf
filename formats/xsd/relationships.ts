/*
 * Turns the keys and references of a schema into primary keys, unique keys and relationships
 * between entity drafts. createRelationships wraps each entity in a Table, and the steps share
 * these tables and change them in place. The order matters: primary keys are settled first,
 * because the joins by substitution and by reference copy them into other entities. The drafts'
 * own fields stay untouched meanwhile. Replacements and new fields are collected beside them and
 * merged at the end. Depending on the target, a relationship connects whole entities or lists of
 * key fields.
 */
import { checkFeature } from '../../config/features/features.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { getNewGuid, type Id, type IdPath } from '../../model/ids.ts';
import { pick } from '../../model/objects.ts';
import { connectsEntitiesOnly } from '../../modelling/items/newFields.ts';
import type { EntityDraft, FieldDraft, ModelDraft, RelationshipDraft, UniqueKeyDraft } from '../drafts/draft.ts';
import { changeFields, findByNames, type Located, locateFields, withIds } from '../drafts/locate.ts';
import type { Constraints, Selection } from './constraints.ts';
import type { Drafting } from './members.ts';
import { getForeignAttribute, type XmlNode } from './xmlTree.ts';

/** An entity while keys and relationships are added to it. */
interface Table {
  readonly entity: EntityDraft;
  readonly fields: readonly Located[];
  /**
   * The fields of the primary key. markKeys fills them, and they stay empty if the entity has no
   * usable key. The joins that copy keys skip such a parent.
   */
  keys: readonly Located[];
  /** The final replacement of each field, by its id. */
  readonly changes: Map<Id, readonly FieldDraft[]>;
  /**
   * Foreign keys that a join gives to this entity. They follow its own fields in the result.
   */
  readonly added: FieldDraft[];
  readonly uniqueKeys: UniqueKeyDraft[];
}

interface Joining extends Drafting {
  /**
   * Found by the declaration of the entity's element. A lookup with undefined is allowed and finds
   * nothing, which spares the callers a check.
   */
  readonly tables: ReadonlyMap<XmlNode | undefined, Table>;
}

/**
 * Creates the entities with their keys, joined by key references, SQL annotations, substitution groups and references.
 */
export const createRelationships = (
  drafting: Drafting,
  entities: ReadonlyMap<XmlNode, EntityDraft>,
  constraints: Constraints,
): Pick<ModelDraft, 'entities' | 'relationships'> => {
  const tables = new Map([...entities].map(([element, entity]) => [element, toTable(entity)]));
  const joining = { ...drafting, tables };
  markKeys(joining, constraints);
  const declared = joinByForeignKeys(joining, constraints);
  // A path starts with the id of its entity, so each text names a parent and its child. A
  // reference between the same two, in the same direction, then adds no second relationship.
  const joined = new Set(declared.map(({ parentField, childField }) => `${parentField[0]?.[0]} ${childField[0]?.[0]}`));
  const relationships = [
    ...declared,
    // In targets with nested entities, substitutes are nested in their head instead.
    ...(checkFeature(drafting.target, 'nestedCollections') ? [] : joinSubstitutes(joining)),
    // Normalization creates these itself, with keys if there are none.
    ...(drafting.isNormalizing ? [] : joinByReferences(joining, joined)),
  ];

  return {
    entities: [...tables.values()].map(({ entity, changes, added, uniqueKeys }) => ({
      ...entity,
      uniqueKeys,
      fields: [...changeFields(entity.fields, changes), ...added],
    })),
    relationships,
  };
};

const toTable = (draft: EntityDraft): Table => {
  // The fields are located in this copy and not in the given draft, because the changes are
  // matched by id with the fields of the same copy at the end.
  const entity = { ...draft, fields: withIds(draft.fields) };

  return { entity, fields: locateFields(entity), keys: [], changes: new Map(), added: [], uniqueKeys: [] };
};

const markKeys = (joining: Joining, { keys }: Constraints): void => {
  const mark = ({ changes }: Table, fields: readonly Located[], keyword: string): void => {
    for (const { id, field } of fields) {
      // Continues from a replacement that is already pending, so a field that was marked as unique
      // keeps that when it also becomes part of the primary key.
      const [current = field] = changes.get(id) ?? [];
      changes.set(id, [{ ...current, values: { ...current.values, [keyword]: true } }]);
    }
  };

  for (const key of keys) {
    const table = joining.tables.get(key.element);
    const fields = resolve(joining, key);
    if (!table || !fields) warnOfKey(joining, key.node);
    else if (key.isPrimary && table.keys.length === 0) table.keys = fields;
    else if (fields.length === 1 && (fields[0]?.path.length ?? 0) > 2) mark(table, fields, 'unique');
    else table.uniqueKeys.push({ name: key.node.attributes['name'] ?? '', fieldIds: fields.map(({ id }) => id) });
  }
  for (const table of joining.tables.values()) {
    // Matches "xs:ID" and "ID", but not "xs:IDREF" or "myID", and just for fields directly in the
    // entity.
    const isId = ({ id, path }: Located): boolean =>
      path.length === 2 && /(^|:)ID$/.test(joining.origins.get(id)?.declaration.attributes['type'] ?? '');
    // Runs after all declared keys, so an ID is a fallback and never competes with one.
    if (table.keys.length === 0) table.keys = table.fields.filter(isId).slice(0, 1);
    mark(table, table.keys, 'primaryKey');
  }
};

const joinByForeignKeys = (joining: Joining, { foreignKeys }: Constraints): readonly RelationshipDraft[] => {
  const relationships = foreignKeys.flatMap(({ node, name, parent, child }) => {
    // A parent that wasn't found is undefined here, and so is its table.
    const [from, to] = [parent, child].map((end) => joining.tables.get(end?.element));
    // Comes before the fields are resolved, since a connection of whole entities doesn't need
    // them.
    if (from && to && connectsEntitiesOnly(joining.target)) return [{ name, ...joinWhole(from, to, 'n') }];

    const parents = parent && resolve(joining, parent);
    const children = resolve(joining, child);
    if (parents && children) return [{ name, ...toEnds(parents, children), childCardinality: 'n' as const }];

    warnOfKey(joining, node);
    return [];
  });
  // Relationships with equal ends are duplicates, and the first remains. Between whole entities,
  // "billTo" and "shipTo" from orders to customers have equal ends as well, so there the name
  // keeps them apart.
  const byEnds = Map.groupBy(
    relationships,
    ({ name, parentField, childField }) =>
      `${parentField} ${childField} ${connectsEntitiesOnly(joining.target) ? name : ''}`,
  );

  return [...byEnds.values()].flatMap((same) => same.slice(0, 1));
};

const joinSubstitutes = (joining: Joining): readonly RelationshipDraft[] =>
  [...joining.tables].flatMap(([element, child]) => {
    const head = element?.attributes['substitutionGroup'];
    const parent = head ? joining.tables.get(joining.schemas.find('element', head, element)) : undefined;
    if (!parent) return [];
    if (connectsEntitiesOnly(joining.target)) return [joinWhole(parent, child, '1')];
    if (parent.keys.length === 0) return [];

    // A substitute with a key of its own is joined by that key, so it gets no extra fields.
    const children = child.keys.length > 0 ? child.keys : addForeignKeys(parent, child);
    return [{ ...toEnds(parent.keys, children), childCardinality: '1' as const }];
  });

/**
 * Joins entities by their references. An entity refers to one that it contains once. One that it contains many times
 * refers to it.
 */
const joinByReferences = (joining: Joining, joined: ReadonlySet<string>): readonly RelationshipDraft[] =>
  [...joining.tables.values()].flatMap((holder) =>
    holder.fields.flatMap(({ id, field, path }): readonly RelationshipDraft[] => {
      const { declaration, isRepeated, isInherited } = joining.origins.get(id) ?? {};
      const held = joining.tables.get(declaration);
      if (!held || isInherited) return [];

      // If an order holds many items, the order is the parent and the items get its key. If it
      // holds one customer, the customer is the parent and the order gets the key.
      const [parent, child, childCardinality] = isRepeated
        ? [holder, held, 'n' as const]
        : [held, holder, '1' as const];
      if (joined.has(`${parent.entity.id} ${child.entity.id}`)) return [];
      if (connectsEntitiesOnly(joining.target)) return [joinWhole(parent, child, childCardinality)];
      if (parent.keys.length === 0) return [];
      if (isRepeated) return [{ ...toEnds(parent.keys, addForeignKeys(parent, child)), childCardinality }];

      // With the key "id", the field "customer" is replaced by "customer_id". A key of two fields
      // gives two replacements, which are as required as the reference was.
      const foreignKeys = copyKeys(parent, { name: field.name, required: field.values?.['required'] });
      holder.changes.set(id, foreignKeys);
      // The new fields take the place of the old one, so just the last id of the path changes,
      // even inside a nested object.
      const children = foreignKeys.map((key) => ({ path: [...path.slice(0, -1), key.id] }));
      return [{ ...toEnds(parent.keys, children), childCardinality }];
    }),
  );

const addForeignKeys = (parent: Table, child: Table): readonly Pick<Located, 'path'>[] => {
  const foreignKeys = copyKeys(parent, { name: parent.entity.name, required: false });
  child.added.push(...foreignKeys);

  return foreignKeys.map(({ id }) => ({ path: [child.entity.id, id] }));
};

/**
 * Copies the type and size of each key field under a new id. Other values, such as a pattern,
 * aren't taken over, and the primary key mark isn't either, as it is in the pending changes and
 * not in the located field.
 */
const copyKeys = ({ keys }: Table, { name, required }: { readonly name?: string; readonly required: unknown }) =>
  keys.map(({ field }) => ({
    ...field,
    id: getNewGuid(),
    name: `${name}_${field.name}`,
    values: { ...pick(field.values ?? {}, ['maxLength', 'precision', 'scale']), required },
  }));

const joinWhole = (parent: Table, child: Table, childCardinality: '1' | 'n'): RelationshipDraft => ({
  parentField: [[parent.entity.id]],
  childField: [[child.entity.id]],
  childCardinality,
});

type Ends = readonly { readonly path: IdPath }[];

/**
 * The ends correspond by position: the first child field refers to the first parent field.
 */
const toEnds = (parents: Ends, children: Ends) => ({
  parentField: parents.map(({ path }) => path),
  childField: children.map(({ path }) => path),
});

/** All fields of a selection, or nothing. An annotation names the column that a field is mapped to. */
const resolve = ({ tables, origins }: Joining, { element, fields }: Selection): readonly Located[] | undefined => {
  const located = tables.get(element)?.fields ?? [];
  const columnOf = ({ id }: Located): string | undefined => {
    const declaration = origins.get(id)?.declaration;
    return declaration && getForeignAttribute(declaration, 'field');
  };
  const found = fields.flatMap(
    (names) => findByNames(located, names) ?? located.find((field) => columnOf(field) === names.join('/')) ?? [],
  );

  // Names that aren't found vanish from the list, so a shorter list means that the selection is
  // incomplete. Half a key would be wrong, so there is no partial result.
  return found.length > 0 && found.length === fields.length ? found : undefined;
};

const warnOfKey = ({ target, schemas }: Joining, node: XmlNode): void => {
  const message = getTargetText(target, 'READING_XSD___KEY_LEFT_OUT', { name: node.attributes['name'] ?? node.name });

  schemas.warn(node, { message, skipped: 'key' });
};
