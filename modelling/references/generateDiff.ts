import { isEqual } from '../../common/records.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getText } from '../../config/texts/getText.ts';
import type { GroupRow } from '../../model/entity.ts';
import type { Definition, Field, ReferenceDiff, ReferenceDiffEntry, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { isGroup } from '../../model/referenceDiff.ts';
import { isBlank, isRecord, omit, pick } from '../../model/objects.ts';
import { typeOf } from '../fieldTypes/fieldTypes.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';
import { definitionOnlyKeys, referenceOnlyKeys } from './referenceKeys.ts';
import { isActiveForVodaravo } from './overridable.ts';

type Values = Readonly<Record<string, unknown>>;

interface Generation {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** Is told, in a sentence for the person, of values that can't differ and were dropped. */
  readonly onBlocked?: (warning: string) => void;
}

/**
 * An entity with content of its own as a reference to its polyglot definition: only where it differs is kept. What it
 * lacks counts as deleted. `pruneReferenceDiff` takes out what says nothing.
 */
export const generateReferenceDiff = ({
  entity,
  definition,
  ...generation
}: Generation & { readonly entity: TreeItem; readonly definition: Definition }): TreeItem => {
  const { definitions } = entity;
  const content = omit(entity, [...referenceOnlyKeys, 'collectionName', 'bucketId']);
  const ofDefinition = omit(definition, ['type', 'name', 'collectionName', 'bucketId']);
  // The rules for what may differ are those of fields. An entity may have all of its own properties otherwise.
  const isField = definition.definitionEntityType === 'modelDefinition';
  const values = compareOwnValues(content, ofDefinition);
  const referenceDiff = {
    ...(isField ? filterBlockedProperties({ ...generation, values, item: entity, definition }) : values),
    ...compareContent(content, ofDefinition, generation),
  };

  return {
    ...entity,
    referenceDiff,
    properties: [],
    ...(definitions && { definitions: { id: definitions.id, properties: [] } }),
  };
};

const compareItems = (item: TreeItem, definition: TreeItem, generation: Generation): ReferenceDiffEntry => ({
  ...filterBlockedProperties({ ...generation, values: compareOwnValues(item, definition), item, definition }),
  id: item.id,
  ...compareContent(item, definition, generation),
});

const compareOwnValues = (item: TreeItem, definition: TreeItem): Values =>
  getNotDuplicatedValues(omit(item, structuralKeys), omit(definition, [...structuralKeys, ...definitionOnlyKeys]));

const compareContent = (item: TreeItem, definition: TreeItem, generation: Generation): ReferenceDiff => {
  const { properties, definitions } = item;

  return {
    ...(properties && { properties: compareChildren(properties, definition.properties, generation) }),
    ...(definitions?.properties && {
      definitions: {
        id: definition.definitions?.id ?? definitions.id,
        properties: compareChildren(definitions.properties, definition.definitions?.properties, generation),
      },
    }),
  };
};

const compareChildren = (
  children: readonly Field[],
  ofDefinition: readonly Field[] | undefined,
  generation: Generation,
): readonly ReferenceDiffEntry[] => {
  const partners = indexById(ofDefinition);
  const own = indexById(children);
  const compared = children.map((child): ReferenceDiffEntry => {
    const partner = partners.get(child.id);
    return partner ? compareItems(child, partner, generation) : markAsAdded(child);
  });
  const deleted = (ofDefinition ?? []).filter(({ id }) => !own.has(id));

  return [...compared, ...deleted.map(({ id }) => ({ id, referenceDiffDeleted: true }))];
};

const markAsAdded = (field: Field): ReferenceDiffEntry =>
  ({ ...field, quorvelanMeta: { ...field.quorvelanMeta, referenceDiffField: true } }) as ReferenceDiff & { id: Id };

const structuralKeys = ['id', 'properties', 'definitions', 'referenceDiff'];

/**
 * The values that differ. One that the definition has and the item hasn't was cleared, and is kept as an empty value of
 * its kind, so that the definition's doesn't show again.
 */
export const getNotDuplicatedValues = (values: Values, ofDefinition: Values, keepsCleared = true): Values => {
  const different: Record<string, unknown> = {};
  for (const key of new Set([...Object.keys(values), ...Object.keys(ofDefinition)])) {
    const difference =
      key === 'multipleTypes'
        ? compareAlternatives(values, ofDefinition)
        : compareValues(values[key], ofDefinition[key], keepsCleared && key !== 'quorvelanMeta');
    if (difference === undefined || (key === 'quorvelanMeta' && isBlank(difference))) continue;
    different[key] = difference;
  }

  return different;
};

/** The types of a field of several types are one choice. They mean nothing where both have a single type. */
const compareAlternatives = ({ type, multipleTypes }: Values, ofDefinition: Values): unknown =>
  [type, ofDefinition['type']].includes('multiple') && !isEqual(multipleTypes, ofDefinition['multipleTypes'])
    ? multipleTypes
    : undefined;

/** Undefined where there is no difference to keep. */
const compareValues = (value: unknown, other: unknown, keepsCleared: boolean): unknown => {
  if (isEqual(value, other) || (isBlank(value) && isBlank(other)) || (value === false && !other)) return undefined;
  if (isBlank(value) && !isRecord(other) && !Array.isArray(other))
    return keepsCleared ? clearedValue(other) : undefined;
  if (isRecord(value) && isRecord(other)) {
    const inside = getNotDuplicatedValues(value, other, keepsCleared);
    return isBlank(inside) ? undefined : { ...pick(value, ['id']), ...inside };
  }
  if (isGroup(value) && isGroup(other)) return compareRows(value, other);

  return value;
};

const clearedValue = (other: unknown): unknown => {
  if (typeof other === 'boolean') return false;

  return typeof other === 'string' || typeof other === 'number' ? '' : undefined;
};

const compareRows = (rows: readonly GroupRow[], others: readonly GroupRow[]): readonly Values[] | undefined => {
  const partners = indexById(others);
  const own = indexById(rows);
  const different = rows.flatMap((row): readonly Values[] => {
    const partner = partners.get(row.id);
    const values = partner ? getNotDuplicatedValues(row, partner) : row;
    return isBlank(values) ? [] : [{ ...values, id: row.id }];
  });
  const removed = others.filter(({ id }) => !own.has(id)).map(({ id }) => markAsRemoved(id));

  return different.length + removed.length > 0 ? [...different, ...removed] : undefined;
};

const markAsRemoved = (id: Id): GroupRow => ({ id, quorvelanMeta: { removedFromReferenceDiff: true } });

/** Only what may differ in a reference. */
const filterBlockedProperties = ({
  target,
  model,
  onBlocked,
  values,
  item,
  definition,
}: Generation & { readonly values: Values; readonly item: TreeItem; readonly definition: TreeItem }): Values => {
  const isRoot = isReference(definition);
  const state = { isEditableReference: true, isRootReferenceInVodaravoEntity: isRoot };
  const descriptorsOf = (type: string): readonly PropertyDescriptor[] =>
    getConfigStructureByItemAndCategory({ target, item: { type }, category: 'field' });
  const referenced = isRoot ? getDefinitionByReference(definition, model) : undefined;
  const descriptors = [
    ...descriptorsOf(typeOf(definition)),
    ...(referenced ? descriptorsOf(typeOf(referenced)).filter(({ enableForReference }) => enableForReference) : []),
  ];
  const allowed = new Set([
    ...alwaysKept,
    ...descriptors
      .filter((descriptor) => isActiveForVodaravo(state, descriptor))
      .map(({ fieldKeyword }) => fieldKeyword),
  ]);

  const blocked = Object.keys(values).filter((keyword) => !allowed.has(keyword));
  if (blocked.length > 0) onBlocked?.(describeBlocked({ target, name: item.name ?? definition.name, blocked }));
  return omit(values, blocked);
};

const describeBlocked = ({
  target,
  name,
  blocked,
}: {
  readonly target: TargetConfigs;
  readonly name: string | undefined;
  readonly blocked: readonly string[];
}): string =>
  getText(target, 'EXCEL_IMPORT___WARNING_VODARAVO_ATTRIBUTE_UPDATE', {
    itemTypeName: `${getText(target, 'DOCUMENTATION___FIELD')} "${name ?? ''}"`,
    propertyNames: `"${blocked.join(', ')}"`,
  });

const alwaysKept = [
  'id',
  'properties',
  'definitions',
  'referenceDiffDeleted',
  'quorvelanMeta',
  'error',
  'multipleTypes',
];
