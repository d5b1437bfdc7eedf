import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id, type IdMap } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { isBlank, isRecord, omit, pick, recordOrEmpty, textOf } from '../../model/objects.ts';
import { collectIds, replaceIdsByMap } from '../../model/replaceIds.ts';
import { changeFieldType } from '../../modelling/convert/fieldType.ts';
import { findTypeByName, isTechnicalType, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import type { PartsRequest } from '../reading/reader.ts';
import { type AssetTree, getOwner, type Node } from './assetTree.ts';
import { getAttributes } from './attributes.ts';
import { describeItem } from './describeItem.ts';
import { levelOfKind } from './operatingModel.ts';

export type Values = Readonly<Record<string, unknown>>;

/** The state of reading one domain. */
export interface Reading {
  readonly request: PartsRequest;
  readonly tree: AssetTree;
  readonly getOwnValues: ReturnType<typeof createValueReader>;
}

/**
 * Restores all properties of an object that was published from a model of the same target. An attribute only counts if
 * it was changed in the dictionary, so that it differs from the one that would be written.
 */
export const createValueReader = (target: TargetConfigs) => {
  const known = new Map<Node, Values | undefined>();
  const idsOfCopies = new Map<Node, IdMap>();
  const getIdsOfCopy = (owner: Node): IdMap => {
    const ids = idsOfCopies.get(owner) ?? renewIds(owner);
    idsOfCopies.set(owner, ids);
    return ids;
  };
  const read = (node: Node): Values | undefined => {
    const own = getPublished(target, node);
    const changed = own ? listChanges(target, node) : [];
    if (!own) return undefined;
    const ids = getIdsOfCopy(getOwner(node));
    const renewed = withShownType(target, isBlank(ids) ? own : replaceIdsByMap(ids, own), node);
    return changed.length > 0 ? { ...omit(renewed, changed), ...pick(node.values, changed) } : renewed;
  };

  return (node: Node): Values | undefined => {
    if (!known.has(node)) known.set(node, read(node));
    return known.get(node);
  };
};

/** Applies the type that a column has in the dictionary. A name that the target doesn't know changes nothing. */
const withShownType = (target: TargetConfigs, own: Values, { kind, parts, values }: Node): Values => {
  const before = typeOf(own as TreeItem);
  const shown = textOf(values['type'])?.trim() ?? '';
  const isSame = shown.toLowerCase() === before.toLowerCase() || isTechnicalType(before);
  const type = isSame || kind !== 'attribute' || parts.length > 0 ? undefined : findTypeByName(target, shown);
  return type ? omit(changeFieldType({ target, field: own as Field, type }), ['id']) : own;
};

/** New ids for a table that was copied in the dictionary, with all of its attributes. */
const renewIds = (owner: Node): IdMap => {
  const ids: Record<Id, Id> = {};
  const isCopy = ({ id, values }: Node): boolean => textOf(values['id']) !== undefined && values['id'] !== id;
  const addBelow = (node: Node): void => {
    if (isCopy(node)) ids[String(node.values['id'])] = node.id;
    for (const part of node.parts) addBelow(part);
    // For example rows of indexes and keys.
    if (isCopy(owner))
      for (const id of collectIds(node.values['otherProperties'])) ids[id] ??= getAssociatedId(id, owner.id);
  };
  addBelow(owner);
  return ids;
};

/** Updates references to definitions of the model, which now mean those of the model that is read into. */
export const bindReference = <Item extends Values>(model: Model, item: Item): Item => {
  const { definitions, vodaravoDefinitions: polyglot } = model;
  const { ownReference, ...given } = item;
  const isKnown = indexById(polyglot?.properties).has(String(given['ref']));
  const own = {
    ...given,
    ...(!isKnown && recordOrEmpty(ownReference)),
    ...(isRecord(given['referenceDiff']) && { referenceDiff: bindAdded(model, given['referenceDiff']) }),
  } as Item;
  const { refType, refIdPath, ref = '' } = own as Partial<Field>;
  if (refType === 'model' && Array.isArray(refIdPath))
    return { ...own, refIdPath: [model.id, definitions?.id ?? '', ...refIdPath.slice(2)] };
  return refType === 'vodaravo' && polyglot ? { ...own, refIdPath: [model.id, polyglot.id, ref] } : own;
};

/** Fields that a reference adds to its definition may be references, too. */
const bindAdded = (model: Model, difference: Values): Values =>
  mapFieldsBelow(difference as unknown as TreeItem, (field) => bindReference(model, field));

const getPublished = (target: TargetConfigs, { values }: Node): Values | undefined => {
  const others = recordOrEmpty(values['otherProperties']);
  return others['target'] === target.target.link ? omit(others, ['target', 'valueKind', 'assetKind']) : undefined;
};

/** The keywords that were changed in the dictionary. */
export const listChanges = (target: TargetConfigs, node: Node): readonly string[] => {
  const own = getPublished(target, node);
  if (!own) return [];
  const entries = getAttributes(target)[levelOfKind[node.kind]];
  const written = describeItem({ target, item: own as TreeItem, entries });
  return entries
    .filter(({ name }) => (written[name] ?? []).join(';') !== (node.texts[name] ?? ''))
    .map(({ propertyKeyword }) => propertyKeyword)
    .filter((keyword) => !aboutAssets.includes(keyword));
};

/** The properties of an object from another program. */
export const pickShown = (values: Values): Values =>
  omit(values, values['required'] === false ? [...aboutAssets, 'required'] : aboutAssets);

const aboutAssets: readonly string[] = [
  'otherProperties',
  'id',
  'modelId',
  'modelName',
  'isRemoved',
  'position',
  'columnPosition',
  'viewScript',
  'modelLink',
  'type',
  'collibraDataType',
  'technicalType',
  'refNamePath',
];
