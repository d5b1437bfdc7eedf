import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { listRows, omit, pick, recordOrEmpty, textOf } from '../../model/objects.ts';
import type { View } from '../../model/view.ts';
import { isArray, isExistingType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getNewContainer, getEmptyDefinitions, getView } from '../../modelling/items/newEntities.ts';
import { createNameChecker } from '../../modelling/names/uniqueNames.ts';
import { createRefText } from '../../modelling/references/definitions.ts';
import { buildParts } from '../drafts/buildParts.ts';
import type { EntityDraft, FieldDraft } from '../drafts/draft.ts';
import { findKindByName, isNumberKind, type ValueKind } from '../drafts/valueKinds.ts';
import { readWrittenType } from '../erDiagrams/writtenTypes.ts';
import type { ModelParts, PartsRequest, ReadResult, ReadWarning } from '../reading/reader.ts';
import type { FoundDomain } from './assets.ts';
import { getAttributes } from './attributes.ts';
import { removeLostLinks } from './removeLostLinks.ts';
import { tellingAttributes } from './operatingModel.ts';
import { bindReference, createValueReader, listChanges, pickShown, type Reading, type Values } from './ownValues.ts';
import { readRelationships } from './readRelationships.ts';
import { findShownField, readViewSource } from './readViewSource.ts';
import { type AssetTree, getOwner, getPath, type Node, buildAssetTree } from './assetTree.ts';

/**
 * Reads the assets of a domain into parts of a model. Objects that this application has published get their old ids. In
 * the same target they are just as they were, except for changes in the dictionary.
 */
export const readDomain = (request: PartsRequest, domain: FoundDomain): ReadResult => {
  const { target, model } = request;
  const warnings: ReadWarning[] = [];
  const warn = (message: string): void => void warnings.push({ message });
  const tree = buildAssetTree(domain, getAttributes(target), warn);
  warnOfChanges(target, tree, warn);
  const reading: Reading = { request, tree, getOwnValues: createValueReader(target) };

  const buckets = tree.listKind('container').map((node) => {
    const { id, name } = node;
    const own = reading.getOwnValues(node);
    // An empty value must not get its default again: a key name would give all entities that key.
    return own ? { ...own, id, name } : getNewContainer({ target, id, data: { ...pickShown(node.values), name } });
  });
  const { definitions, ...objects } = readObjects(reading, warnings);
  const found: Model = {
    ...omit(model, ['diagramViews', 'decorativeSymbols']),
    definitions: { ...(model.definitions ?? getEmptyDefinitions()), properties: definitions },
    buckets,
    ...objects,
  };
  const read = removeLostLinks(
    { target, model: withoutMoved(model, tree) },
    { ...found, ...readRelationships(reading, found, warn) },
    warn,
  );
  // The entities of an API are its requests.
  const lists = checkFeature(target, 'apiTarget') ? [] : listNames;
  return {
    parts: {
      ...pick(read, lists),
      ...nameModel(tree),
      definitions: read.definitions?.properties ?? [],
      hasLastingIds: true,
    },
    warnings,
  };
};

/** The name that the model had when it was published, unless the domain has several. */
const nameModel = ({ listKind }: AssetTree): Pick<ModelParts, 'modelProperties'> => {
  const names = new Set(listKind('entity').map(({ texts }) => texts[tellingAttributes.modelName]));
  const [modelName] = names;
  return names.size === 1 && modelName ? { modelProperties: { modelName } } : {};
};

/** Leaves out definitions that were moved to a table in the dictionary. */
const withoutMoved = (model: Model, { findNode }: AssetTree): Model => ({
  ...model,
  definitions: model.definitions && {
    ...model.definitions,
    properties: model.definitions.properties?.filter(({ id }) => !findNode(id)?.whole),
  },
});

/** Warns of changes to columns below references. The model has each definition once, so it can't be changed there. */
const warnOfChanges = (target: TargetConfigs, tree: AssetTree, warn: (message: string) => void): void => {
  for (const { node, definition } of tree.listShown()) {
    // Nearly all are the same, which this finds quickly.
    const isSame = Object.entries(node.texts).every(
      ([name, text]) => name === tellingAttributes.id || text === definition?.texts[name],
    );
    if (!isSame && listChanges(target, node).length > 0)
      warn(getTargetText(target, 'DATA_DICTIONARY___CHANGED_BELOW_REFERENCE', { asset: node.fullName }));
  }
};

const listNames = ['buckets', 'collections', 'views', 'relationships', 'graphConnections'] as const;

interface ReadObjects {
  readonly definitions: readonly Field[];
  readonly collections: readonly Entity[];
  readonly views: readonly View[];
}

/** Reads everything that has fields. */
const readObjects = (reading: Reading, warnings: ReadWarning[]): ReadObjects => {
  const { request, tree } = reading;
  const { target } = request;
  const entities = tree.listKind('entity');
  const views = tree.listKind('view');
  const blocks = [...entities, ...views].flatMap((node) => node.parts.filter(isDefinitions));
  // The definition's own entity may be gone.
  const modelDefinitions = tree
    .listKind('attribute')
    .filter((node) => !node.whole && isDefinitions(node) && !node.fullName.includes('.'));

  // Blocks of definitions and views are built like entities, and are moved to their places afterwards.
  const built = buildParts(request, {
    entities: [...entities, ...views, ...blocks].map((node) => draftEntity(reading, node)),
    definitions: modelDefinitions.flatMap(({ parts }) => parts.map((part) => draftField(reading, part))),
  });
  warnings.push(...(built.warnings ?? []));
  const whole = new Map((built.parts.collections ?? []).map((item) => [item.id, restoreEntity(reading, item)]));
  const getPlace = ({ parts, whole: container }: Node): Pick<Entity, 'definitions' | 'bucketId'> => {
    const block = parts.find(isDefinitions);
    const properties = block && whole.get(block.id)?.properties;
    return {
      ...(block && properties?.length && { definitions: { id: block.id, type: 'definitions', properties } }),
      ...(container && { bucketId: container.id }),
    };
  };

  const added = new Set([...views, ...blocks].map(({ id }) => id));
  const names = nameApart(reading, entities);
  const nodes = new Map(entities.map((node) => [node.id, node]));
  const definitions = restoreFields(reading, { id: '', properties: built.parts.definitions ?? [] });
  return {
    definitions: definitions.properties,
    collections: [...whole.values()].flatMap((item): readonly Entity[] => {
      const node = nodes.get(item.id);
      if (!node) return added.has(item.id) ? [] : [item];
      return [{ ...item, collectionName: names.get(node.id) ?? node.name, ...getPlace(node) }];
    }),
    views: views.map((node): View => {
      const { id, name } = node;
      const properties = whole.get(id)?.properties ?? [];
      const warn = (message: string): void => void warnings.push({ message });
      const own = reading.getOwnValues(node);
      if (own) return { ...own, id, name, properties, ...getPlace(node) };
      const values = { ...pickShown(node.values), ...readViewSource(reading, node, properties, warn), name };
      return { ...getView({ target, id, data: values }), properties, ...getPlace(node) };
    }),
  };
};

/**
 * Makes the names of entities unique, since each container may have one of the same name. Those that were published
 * keep their own.
 */
const nameApart = ({ getOwnValues }: Reading, entities: readonly Node[]): ReadonlyMap<Id, string> =>
  new Map(
    [...Map.groupBy(entities, ({ whole }) => whole).values()].flatMap((neighbours) => {
      const siblings = neighbours.filter(getOwnValues).map(({ id, name }) => ({ id, name }));
      const makeUnique = createNameChecker({ fieldKeyword: 'name', siblings });
      return neighbours.map((node) => [node.id, getOwnValues(node) ? node.name : makeUnique(node.name)] as const);
    }),
  );

const getValues = ({ getOwnValues }: Reading, node: Node): Values => getOwnValues(node) ?? pickShown(node.values);

const isDefinitions = ({ values }: Node): boolean =>
  [values['technicalType'], recordOrEmpty(values['otherProperties'])['type']].includes('definitions');

const draftEntity = (reading: Reading, node: Node): EntityDraft => ({
  id: node.id,
  name: node.name,
  fields: node.parts.filter((part) => !isDefinitions(part)).map((part) => draftField(reading, part)),
  values: getValues(reading, node),
});

const draftField = (reading: Reading, node: Node): FieldDraft => {
  const { target } = reading.request;
  const { id, name, values, parts } = node;
  const children = parts.filter((part) => !isDefinitions(part)).map((part) => draftField(reading, part));
  const draft = { id, ...(name && { name }), values: omit(pickShown(values), ['isActivated']), children };
  const technicalType = textOf(values['technicalType']) ?? textOf(values['type']) ?? '';
  if (reading.getOwnValues(node)) {
    if (children.length === 0) return { ...draft, kind: 'string' };
    // The target may have no general type for documents.
    return { ...draft, type: technicalType, kind: isArray(target, technicalType) ? 'array' : 'document' };
  }

  const others = recordOrEmpty(values['otherProperties']);
  const { refIdPath } = { ...others, ...recordOrEmpty(others['ownReference']) };
  const definition =
    technicalType === 'reference' ? reading.tree.findDefinition(refIdPath) : findShownField(reading, node);
  if (definition)
    return {
      ...omit(draft, ['children']),
      kind: 'reference',
      definition: { id: definition.id, name: definition.name },
    };
  const types =
    technicalType === 'multiple'
      ? listRows(others['multipleTypes']).map((each) => findKindByName(textOf(each['childType'] ?? each['type']) ?? ''))
      : listKinds(technicalType);
  if (types.length > 0 || technicalType === 'multiple')
    return { ...draft, kind: 'multiple', children: types.map((kind) => ({ kind: kind ?? 'string' })) };
  if (technicalType === 'choice') return { ...draft, kind: 'choice', choice: 'oneOf' };

  // Another target's "numeric" may be a whole number, and its "date" may have a time.
  const kind = textOf(others['valueKind']) ?? '';
  if (isNumberKind(kind) || kind === 'dateTime') return { ...draft, kind: kind as ValueKind };

  const written = readWrittenType(technicalType);
  const own = [technicalType, technicalType.toLowerCase(), written.name.toLowerCase()].find((type) =>
    isExistingType(target, type),
  );
  // Where the target has only texts for moments, the 3 of "datetime2(3)" is no length.
  const hasLength = own !== undefined || findKindByName(written.name) === 'string';
  const sizes = hasLength ? written.values : pick(written.values, ['precision', 'scale']);
  return {
    ...draft,
    kind: getKind(node, children),
    ...(own && { type: own }),
    values: { ...sizes, ...draft.values },
  };
};

/** Of a column with several types: "string,number". Commas also stand in "decimal(10,2)" and "struct<a:int,b:int>". */
const listKinds = (type: string): readonly ValueKind[] => {
  const names = type.split(',');
  const kinds = names.flatMap((name) => findKindByName(name.trim()) ?? []);
  return names.length > 1 && kinds.length === names.length ? kinds : [];
};

const getKind = ({ values }: Node, children: readonly FieldDraft[]): ValueKind => {
  const dataType = textOf(values['collibraDataType'])?.toLowerCase() ?? '';
  if (dataType === 'array') return 'array';
  if (dataType === 'object' || children.length > 0) return 'document';
  const bare = (textOf(values['technicalType']) ?? textOf(values['type']) ?? '').replace(/\(.*/, '').trim();
  return findKindByName(bare) ?? kindsOfData[dataType] ?? 'string';
};

const kindsOfData: Readonly<Record<string, ValueKind>> = {
  'whole number': 'int64',
  'decimal number': 'decimal',
  'true/false': 'boolean',
  'date time': 'dateTime',
};

/** Restores an entity from the same target: it and its fields get exactly the properties that they had. */
const restoreEntity = (reading: Reading, built: Entity): Entity => {
  const { properties = [], definitions } = restoreFields(reading, built);
  const node = reading.tree.findNode(built.id);
  const own = node && reading.getOwnValues(node);
  if (!own) return { ...built, properties };

  const { id, collectionName } = built;
  return { ...own, id, type: 'object', collectionName, properties, ...(definitions && { definitions }) };
};

const restoreFields = <Item extends { readonly id: Id; readonly properties?: readonly Field[] }>(
  reading: Reading,
  item: Item,
): Item => {
  const { model } = reading.request;
  return mapFieldsBelow(item, (field) => {
    const node = reading.tree.findNode(field.id);
    const own = node && reading.getOwnValues(node);
    if (!own) return field.type === 'reference' && node ? withOwnPath(reading, field, node) : field;

    return {
      ...bindReference(model, own),
      id: field.id,
      type: textOf(own['type']) ?? field.type,
      ...(node.name && { name: node.name }),
      ...(field.properties && (field.properties.length > 0 || !isLeaf(own)) && { properties: field.properties }),
    };
  });
};

/**
 * It was built like a reference to a definition of the model. Other references also need the path of the published one.
 */
const withOwnPath = (reading: Reading, field: Field, node: Node): Field => {
  const shown = findShownField(reading, node);
  if (shown)
    return {
      ...field,
      refType: 'collectionReference',
      refIdPath: getPath(shown),
      $ref: createRefText('collectionReference', [getOwner(shown).name, shown.name]),
    };
  const path = pick(recordOrEmpty(node.values['otherProperties']), ['$ref', 'refType', 'refIdPath']);
  return ['internal', 'collectionReference'].includes(String(path['refType'])) ? { ...field, ...path } : field;
};

const isLeaf = ({ type }: Values): boolean => type === 'reference';
