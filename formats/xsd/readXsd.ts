import { checkFeature } from '../../config/features/features.ts';
import type { Entity } from '../../model/entity.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { withNote } from '../../model/systemData.ts';
import { createNameChecker } from '../../modelling/names/uniqueNames.ts';
import { buildParts } from '../drafts/buildParts.ts';
import type { EntityDraft, FieldDraft } from '../drafts/draft.ts';
import { isNormalizing } from '../drafts/finishParts.ts';
import type { Reader, ReadRequest } from '../reading/reader.ts';
import { type Constraints, readConstraints } from './constraints.ts';
import { draftComplexType, draftDeclaration, type Drafting, findComplexType } from './members.ts';
import { createRelationships } from './relationships.ts';
import { getDescription, loadSchemaSet, type SchemaSet } from './schemaSet.ts';
import { selectElements } from './selectors.ts';
import { getForeignAttribute, type XmlNode } from './xmlTree.ts';

/**
 * Reads an XML Schema. Global elements with a complex type become entities, and so do those that keys select. All other
 * global declarations become model definitions. Entities contain the members of their base types and groups, since keys
 * refer to them, while definitions refer to those of others.
 */
export const readXsd: Reader = async (given) => {
  const schemas = await loadSchemaSet(given);
  const asDefinitions = given.options.destination === 'model_definition';
  const constraints = asDefinitions ? { keys: [], foreignKeys: [] } : readConstraints(schemas);
  const entities = new Map(
    (asDefinitions ? [] : findEntities(schemas, constraints)).map((node) => [node, getNewGuid()]),
  );
  // Normalization only keeps definitions that entities use, and here there would be none.
  const request = entities.size > 0 ? given : { ...given, options: { ...given.options, normalization: false } };
  const { drafting, define, draftDefinitions, listNamespaces } = startDrafting(request, schemas, entities);

  schemas.declarations.filter((node) => !entities.has(node)).forEach(define);
  // A separate trial, since the definitions that a wrapper requests would stay otherwise.
  const trial = startDrafting(request, schemas, entities).drafting;
  const kept = [...entities].filter(([element]) => !isMereWrapper(trial, element));
  const drafts = new Map(kept.map(([element, id]) => [element, draftEntity(drafting, element, id)]));
  const joined = createRelationships(drafting, drafts, constraints);
  const definitions = draftDefinitions();

  const options = { ...request.options, invertsDocuments: true };
  const built = buildParts({ ...request, options }, { ...joined, definitions }, schemas.warnings);
  const namespaces = listNamespaces();
  const types = built.parts.definitions?.map((type) => withNote(type, 'namespaceOfType', namespaces.get(type.id)));
  const result = { ...built, parts: { ...built.parts, definitions: types } };
  // A group of details, as in polyglot models, isn't enough: subtypes would repeat the fields of their head.
  if (!checkFeature(request.target, 'nestedCollections')) return result;

  const collections = setParentChildCollectionIds(drafting, result.parts.collections ?? []);
  return { ...result, parts: { ...result.parts, collections } };
};

/** In targets with nested entities, the members of a substitution group are nested in its head. */
const setParentChildCollectionIds = (drafting: Drafting, collections: readonly Entity[]): readonly Entity[] => {
  const built = indexById(collections);
  const parents = new Map<Id, Id | undefined>();
  // A head may have been left out as a mere wrapper, and in a damaged schema, heads may substitute for each other.
  for (const [element, id] of drafting.entities) {
    const head = built.get(findHead(drafting, element) ?? '')?.id;
    let above = head;
    while (above && above !== id) above = parents.get(above);
    if (built.has(id) && !above) parents.set(id, head);
  }
  const children = Map.groupBy(parents.keys(), (id) => parents.get(id));

  return collections.map((entity) => {
    const parentCollection = parents.get(entity.id);
    const childCollection = children.get(entity.id);
    return {
      ...entity,
      ...(parentCollection && { parentCollection, parentCollections: [parentCollection] }),
      ...(childCollection && { childCollection }),
    };
  });
};

const findHead = ({ schemas, entities }: Drafting, element: XmlNode): Id | undefined => {
  const head = schemas.find('element', element.attributes['substitutionGroup'] ?? '', element);

  return head && entities.get(head);
};

const findEntities = (schemas: SchemaSet, { keys, foreignKeys }: Constraints): readonly XmlNode[] => {
  const selections = [...keys.filter((key) => key.isPrimary), ...foreignKeys.flatMap((key) => [key.parent, key.child])];
  const elements = new Set([
    ...schemas.declarations.filter(({ name }) => name === 'element'),
    ...schemas.declarations.filter(isDataSet).flatMap((root) => selectElements(schemas, root, '*')),
    ...selections.flatMap((selection) => selection?.element ?? []),
  ]);

  return [...elements].filter((element) => findComplexType(schemas, element));
};

/** All elements in such a root are tables, with keys or without. */
const isDataSet = (element: XmlNode): boolean => getForeignAttribute(element, 'IsDataSet') === 'true';

const startDrafting = ({ target, options }: ReadRequest, schemas: SchemaSet, entities: ReadonlyMap<XmlNode, Id>) => {
  const makeUnique = createNameChecker({ fieldKeyword: 'name', siblings: [] });
  const defined = new Map<XmlNode, { readonly id: Id; readonly name: string }>();
  const define = (node: XmlNode): FieldDraft => {
    const definition = defined.get(node) ?? { id: getNewGuid(), name: makeUnique(node.attributes['name'] ?? '') };
    defined.set(node, definition);
    return { kind: 'reference', definition };
  };
  const refer = (node: XmlNode): FieldDraft => {
    const id = entities.get(node);
    // Normalization comes next, and resolves all references.
    if (id && isNormalizing(options)) return { kind: 'reference', definition: { id, name: '' } };

    const type = id ? findComplexType(schemas, node) : undefined;
    return define(type?.attributes['name'] ? type : node);
  };
  const drafting: Drafting = {
    target,
    schemas,
    entities,
    refer,
    isNormalizing: isNormalizing(options),
    simpleTypes: new Map(),
    origins: new Map(),
  };

  const draftDefinitions = (): readonly FieldDraft[] => {
    const drafts: FieldDraft[] = [];
    // The loop also visits the definitions that are added here.
    for (const [node, definition] of defined) drafts.push({ ...draftDeclaration(drafting, node), ...definition });
    return drafts;
  };
  const listNamespaces = (): ReadonlyMap<Id, string | undefined> =>
    new Map([...defined].map(([node, { id }]) => [id, schemas.getTargetNamespace(node)]));
  return { drafting, define, draftDefinitions, listNamespaces };
};

const draftEntity = (drafting: Drafting, element: XmlNode, id: Id): EntityDraft => {
  const type = findComplexType(drafting.schemas, element) ?? element;
  const { children = [], values } = draftComplexType({ ...drafting, inlined: new Set([type]) }, type);
  const description = getDescription(element);

  return {
    id,
    name: element.attributes['name'] ?? '',
    fields: children,
    values: { ...values, ...(description && { description }) },
  };
};

/** Whether the element is a root that only contains the tables of a database, and says nothing itself. */
const isMereWrapper = (drafting: Drafting, element: XmlNode): boolean => {
  const { origins, entities, schemas } = drafting;
  const hasConstraints = element.children.some(({ name }) => ['key', 'keyref', 'unique'].includes(name));
  if (!(hasConstraints || isDataSet(element)) || !schemas.declarations.includes(element)) return false;

  const isTable = ({ id = '', name, children = [] }: FieldDraft): boolean => {
    const declaration = origins.get(id)?.declaration;
    return name === undefined ? children.every(isTable) : declaration !== undefined && entities.has(declaration);
  };
  const refersToIt = (node: XmlNode): boolean =>
    node.name === 'element' && schemas.find('element', node.attributes['ref'] ?? '', node) === element;

  return draftEntity(drafting, element, '').fields.every(isTable) && !schemas.nodes.some(refersToIt);
};
