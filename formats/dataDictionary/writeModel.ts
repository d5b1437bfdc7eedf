import type { Breathe } from '../../common/breathe.ts';
import { shortenList } from '../../common/shortenList.ts';
import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getText } from '../../config/texts/getText.ts';
import type { AnyItem, Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord, relationshipTypes } from '../../model/relationship.ts';
import { asOwnItem, findOwnReference } from '../../modelling/polyglot/asOwnItem.ts';
import { isReference } from '../../modelling/navigation.ts';
import { getOriginId, isPolyglotTarget } from '../../modelling/polyglot/links.ts';
import { findSourceStructure } from '../../modelling/references/definitionSources.ts';
import { type AssetNames, createAssetNames } from './assetNames.ts';
import type { AssetRecord, Attributes, ComplexRelationRecord, PolyglotSource, Publication } from './assets.ts';
import { getAttributes } from './attributes.ts';
import { describeItem, getDefinitionsName, getNamePath, getShownName } from './describeItem.ts';
import { traceColumns } from './lineage.ts';
import { type ComplexRelationKind, levelOfKind } from './operatingModel.ts';
import { findShownColumns, getShownId, type ShownColumns } from './shownColumns.ts';

export interface PublicationRequest {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** The ids of the entities, views and containers to publish, or of an API's definitions. When left out, all. */
  readonly chosen?: ReadonlySet<Id> | undefined;
  /** The statements that create the views. */
  readonly viewScripts?: ReadonlyMap<Id, string> | undefined;
  /** An address that opens the model on any computer with this application. */
  readonly modelLink?: string | undefined;
  /** Whether the sources of columns are published. This is the default. */
  readonly withLineage?: boolean;
  /** What the model derives from. */
  readonly sources?: readonly PolyglotSource[];
  /** False if some of them can't be read now. */
  readonly hasAllSources?: boolean;
  readonly breathe: Breathe;
}

/** Describes the model as assets of one domain, with unique names. */
export const writeModel = async (request: PublicationRequest): Promise<Publication> => {
  const { target, model, sources = [], hasAllSources = true, breathe } = request;
  // The entities of an API are its requests, which don't describe data.
  const isApi = checkFeature(target, 'apiTarget');
  const shown = await findShownColumns(isApi ? omit(model, ['collections', 'views']) : model, breathe);
  const writing: Writing = {
    request,
    attributes: getAttributes(target),
    names: createAssetNames(target, model, shown),
    shown,
    assets: [],
    complexRelations: [],
  };
  if (isApi) writeSchemas(writing);
  else {
    writeContainers(writing);
    writeDefinitions(writing);
    await writeEntities(writing);
    writeRelationships(writing);
  }

  const { attributes, assets, complexRelations } = writing;
  return {
    modelId: model.id,
    isWhole: isWhole(request, isApi),
    needsStewardship: isPolyglotTarget(target) || sources.length > 0,
    sources,
    hasAllSources,
    assets,
    complexRelations,
    attributes,
    warnings: shown.leftOut.length > 0 ? [describeLeftOut(shown.leftOut)] : [],
  };
};

const describeLeftOut = (names: readonly string[]): string =>
  getText('DATA_DICTIONARY___COLUMNS_LEFT_OUT', { names: shortenList(names).join(', ') });

interface Writing {
  readonly request: PublicationRequest;
  readonly attributes: Attributes;
  readonly names: AssetNames;
  readonly shown: ShownColumns;
  readonly assets: AssetRecord[];
  readonly complexRelations: ComplexRelationRecord[];
}

const isWhole = ({ model, chosen }: PublicationRequest, isApi: boolean): boolean => {
  const { buckets = [], collections = [], views = [], definitions } = model;
  const offered = isApi ? listApiDefinitions(definitions?.properties) : [...buckets, ...collections, ...views];
  return !chosen || offered.every(({ id }) => chosen.has(id));
};

type Place = Omit<AssetRecord, 'id' | 'attributes' | 'parts'> & Partial<Pick<AssetRecord, 'parts'>>;

const add = ({ request: { target, model }, attributes, assets }: Writing, item: AnyItem, place: Place): void => {
  const entries = attributes[levelOfKind[place.kind]];
  const { id: modelId, modelName } = model;
  const described = describeItem({ target, item: { ...item, modelId, modelName, assetKind: place.kind }, entries });
  assets.push({ id: item.id, parts: {}, attributes: described, ...place });
};

interface FieldPlace {
  /** The entity, the view or the block of definitions. */
  readonly owner: Id;
  /** The path of names to the field's parent. Items without a name, such as those of an array, aren't part of it. */
  readonly above: string;
  readonly position: number;
  /** Whether the field is added to a parent that has other parts already. If not, the parent lists all of its parts. */
  readonly isAdded?: boolean;
  /** The column that shows the field, if it belongs to a definition. */
  readonly shownBelow?: Id | undefined;
}

/** Writes the children first, and returns the field's name. */
const writeField = (writing: Writing, field: Field, place: FieldPlace): string => {
  const { names, shown } = writing;
  const { owner, above, position, isAdded, shownBelow } = place;
  const id = getShownId(shownBelow, field.id);
  const path = getNamePath(above, field.name);
  const shownPlace = `[${position - 1}]`;
  // With its position in the name, an item of an array is found again after the database was read once more.
  const name = names.register(owner, id, names.reserve(id, field.name ? path : path + shownPlace));
  const properties = shown.listFields(owner, id);
  const attributeToAttribute = properties
    ? writeFields(writing, { id, properties }, { owner, above: path, shownBelow: id })
    : writeFields(writing, field, { owner, above: path, shownBelow: shownBelow && id });
  // If the polyglot model isn't known, this is the definition that it refers to.
  const ownReference = isReference(field) ? findOwnReference(writing.request.model, field) : undefined;
  add(
    writing,
    { ...field, id, columnPosition: position, ...(ownReference && { ownReference }) },
    {
      name,
      displayName: field.name || shownPlace,
      kind: 'attribute',
      parts: { attributeToAttribute },
      ...(isAdded && { whole: { relation: 'attributeToAttribute', name: above } }),
    },
  );
  return name;
};

const writeFields = (
  writing: Writing,
  { properties = [], definitions }: TreeItem,
  place: Omit<FieldPlace, 'position'>,
): readonly string[] => {
  const name = getDefinitionsName(writing.request.target);
  const block =
    definitions?.properties?.length && !place.shownBelow ? [{ ...definitions, type: 'definitions', name }] : [];
  return [
    ...properties.map((field, index) => writeField(writing, field, { ...place, position: index + 1 })),
    ...block.map((field) => writeField(writing, field, { ...place, position: 0 })),
  ];
};

const writeContainers = (writing: Writing): void => {
  const { request, names } = writing;
  const { model, chosen, modelLink } = request;
  const { buckets = [], collections = [], views = [] } = model;
  const used = new Set([...collections, ...views].flatMap(({ id, bucketId }) => (chosen?.has(id) ? bucketId : [])));
  for (const [position, container] of buckets.entries()) {
    const { id } = container;
    if (chosen && !chosen.has(id) && !used.has(id)) continue;
    add(
      writing,
      { ...container, position, modelLink },
      {
        name: names.register(id, id, names.ofObject(id)),
        displayName: container.name,
        kind: 'container',
        originId: getOriginId(container),
      },
    );
  }
};

const writeDefinitions = (writing: Writing): void => {
  const { target, model } = writing.request;
  if (!model.definitions?.properties?.length) return;

  const block = { ...asOwnItem(model, model.definitions), type: 'definitions', name: getDefinitionsName(target) };
  writeField(writing, block, { owner: block.id, above: '', position: 0 });
  writeMapping(writing, block, block.name);
};

/** Writes the chosen definitions of an API's model. Others that were published before stay. */
const writeSchemas = (writing: Writing): void => {
  const { target, model, chosen } = writing.request;
  const { definitions } = model;
  const schemas = listApiDefinitions(definitions?.properties);
  if (!definitions || schemas.length === 0) return;

  const structure = findSourceStructure(definitions.properties ?? []);
  const block = { ...definitions, type: 'definitions', name: getDefinitionsName(target) };
  let above = '';
  for (const holder of structure ? [block, structure] : [block]) {
    const name = getNamePath(above, holder.name);
    const whole = above ? ({ relation: 'attributeToAttribute', name: above } as const) : undefined;
    add(writing, holder, { name, displayName: holder.name ?? '', kind: 'attribute', whole });
    above = name;
  }
  for (const [index, schema] of schemas.entries())
    if (!chosen || chosen.has(schema.id))
      writeField(writing, schema, { owner: block.id, above, position: index + 1, isAdded: true });
};

/** The definitions of an API's model that can be chosen. */
export const listApiDefinitions = (definitions: readonly Field[] = []): readonly Field[] =>
  findSourceStructure(definitions)?.properties ?? definitions;

const writeEntities = async (writing: Writing): Promise<void> => {
  const { request, names } = writing;
  const { model, chosen, viewScripts, breathe } = request;
  const { collections = [], views = [] } = model;
  const items = [...collections, ...views].filter(({ id }) => !chosen || chosen.has(id));
  for (const [position, given] of items.entries()) {
    await breathe();
    const item = asOwnItem<TreeItem>(model, given);
    const { id } = item;
    const isView = indexById(views).has(id);
    const name = names.register(id, id, names.ofObject(id));
    const parts = writeFields(writing, item, { owner: id, above: name });
    const displayName = getShownName(item);
    add(
      writing,
      { ...omit(item, ['bucketId']), position, viewScript: viewScripts?.get(id) },
      {
        name,
        displayName,
        kind: isView ? 'view' : 'entity',
        parts: { [isView ? 'viewToAttribute' : 'entityToAttribute']: parts },
        whole: { relation: isView ? 'containerToView' : 'containerToEntity', name: names.find([given.bucketId ?? '']) },
      },
    );
  }
  // A view may read tables that come after it.
  for (const given of items) {
    await breathe();
    const item = asOwnItem<TreeItem>(model, given);
    const isNewView = indexById(views).has(item.id) && !item.collibraMetadata;
    writeMapping(writing, item, `${getShownName(item)}${isNewView ? ' view' : ''}`);
  }
};

/** Writes the mapping specification for lineage. Objects without a source have none. */
const writeMapping = (writing: Writing, item: TreeItem, displayName: string): void => {
  const { request, names, shown, complexRelations } = writing;
  const specification = names.find([item.id]) ?? displayName;
  const { model, sources = [], withLineage = true } = request;
  if (!withLineage) return;

  const mapped = traceColumns({ model, item, names, shown, isDerived: sources.length > 0, specification });
  if (mapped.length === 0) return;
  add(writing, { id: item.id }, { name: specification, displayName, kind: 'mapping' });
  complexRelations.push(...mapped);
};

const writeRelationships = (writing: Writing): void => {
  const { request, names, complexRelations } = writing;
  const { model } = request;
  const relationships = model.relationships ?? [];
  const sameName = Map.groupBy(relationships, ({ name }) => name);
  for (const [position, given] of relationships.entries()) {
    const relationship = asOwnItem(model, given);
    const kind = getKind(relationship);
    const pairs = listPairs(relationship, names);
    if (pairs.length === 0) continue;

    const isOnly = sameName.get(given.name)?.length === 1;
    const name = names.reserve(given.id, isOnly ? given.name : `${given.name}-${given.id}`);
    const edge = indexById(model.graphConnections).get(given.id);
    const item = { ...relationship, position, ...(edge && { edge }) };
    add(writing, item, { name, displayName: given.name || name, kind });
    for (const [index, { parent, child }] of pairs.entries())
      complexRelations.push({
        kind,
        // With the same id for all pairs of a composite key, only the last would remain.
        externalId: index === 0 ? given.id : `${given.id}:${index + 1}`,
        legs: { parent, relationship: name, child },
        attribute: kind === 'graphConnection' ? String(relationship.biDirectional === true) : String(index + 1),
      });
  }
};

/** A relationship without pairs of fields joins its entities as a whole. */
const joinsEntities = ({ level, parentField, childField }: RelationshipRecord): boolean =>
  level === 'entity' || [parentField, childField].some((end) => getFieldPaths(end).length === 0);

const getKind = (relationship: RelationshipRecord): Exclude<ComplexRelationKind, 'mapping'> => {
  const { relationshipType } = relationship;
  if (joinsEntities(relationship)) return 'graphConnection';
  return relationshipType === relationshipTypes.foreignKey ? 'foreignKey' : 'foreignMaster';
};

/** The names of the assets at both ends. There is no pair if a field has no counterpart, or isn't published. */
const listPairs = (
  relationship: RelationshipRecord,
  names: AssetNames,
): readonly { readonly parent: string; readonly child: string }[] => {
  const { parentCollection = '', childCollection = '', parentField, childField } = relationship;
  const [parents, children]: readonly (readonly IdPath[])[] = joinsEntities(relationship)
    ? [[[parentCollection]], [[childCollection]]]
    : [getFieldPaths(parentField), getFieldPaths(childField)];
  return (parents ?? []).flatMap((path, index) => {
    const parent = names.find(path);
    const child = names.find(children?.[index] ?? []);
    return parent && child ? { parent, child } : [];
  });
};
