import { mapBreathing } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeById, mapList } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isBlank, omit, pick, withChanges } from '../../model/objects.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { findChild } from '../../modelling/edits/fieldTree.ts';
import { replaceReferences } from '../../modelling/edits/referenceUse.ts';
import { typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { isReference } from '../../modelling/navigation.ts';
import { getShownDefinition } from '../../modelling/references/chains.ts';
import { getReferenceProperties } from '../../modelling/references/referenceValues.ts';
import { getUnfoldingDepth } from '../../modelling/references/unfoldingDepth.ts';
import { isAlike } from '../jsonSchema/copyIds.ts';
import { withoutNull } from './arrangeChoices.ts';
import type { Decision } from './conflicts.ts';
import type { ObjectDecisions } from './decideObjects.ts';
import { findPartners, isAlternative, pairFields } from './findPartners.ts';
import { isSampled, type Joining } from './joining.ts';
import { canHold } from './withTypesOf.ts';
import { joinItem, saysNothing, replaceSizesTogether, hasKnownType } from './joinItems.ts';
import { getAlternatives, pairIds } from './pairIds.ts';

interface Scope {
  readonly target: TargetConfigs;
  readonly joining: Joining;
  readonly isSampled: boolean;
  /** Definitions of the model that the file has too. */
  readonly readIds: ReadonlySet<Id>;
  /** The item as the file has it, in a model of its own. */
  readonly file: Model;
  /** The model and the item that the references belong to. Both get extended definitions on the way. */
  model: Model;
  holder: TreeItem;
}

/**
 * Documents have no definitions. Where the model has a reference, the content from a file becomes that reference again,
 * if nothing in it contradicts the definition. Otherwise each merge would undo the definitions that people have made.
 * Fields that a definition lacks are added to it.
 */
export const restoreReferences = async (
  model: Model,
  { entities, definitions }: Pick<ObjectDecisions, 'entities' | 'definitions'>,
  joining: Joining,
) => {
  const { id, appTarget, modelName } = model;
  let extended = model;
  const readIds = new Set(definitions.flatMap(({ existing }) => existing?.id ?? []));
  const restore = <Item extends TreeItem>(decision: Decision<Item>): Decision<Item> => {
    const { item, arranged, strategy } = decision;
    if (!arranged || strategy !== 'merge') return decision;
    pairOwnDefinitions(arranged, item, joining);
    const scope: Scope = {
      target: joining.target,
      joining,
      isSampled: isSampled(joining, item),
      readIds,
      file: { id, appTarget, modelName, collections: [item as TreeItem as Entity] },
      model: extended,
      holder: arranged,
    };
    const read = restoreBelow(scope, arranged, item);
    extended = scope.model;
    return { ...decision, item: read, arranged: scope.holder };
  };
  const kept = {
    entities: await mapBreathing(entities, restore, joining.breathe),
    definitions: await mapBreathing(definitions, restore, joining.breathe),
  };
  return { model: extended, ...kept };
};

/** Pairs the entity's own definitions first, since what is added to a definition may refer to them. */
const pairOwnDefinitions = (existing: TreeItem, incoming: TreeItem, joining: Joining): void => {
  const { idMap } = joining;
  idMap[incoming.id] = existing.id;
  if (!existing.definitions || !incoming.definitions) return;

  idMap[incoming.definitions.id] = existing.definitions.id;
  const pairs = pairFields(existing.definitions.properties, incoming.definitions.properties, joining);
  for (const [own, read] of pairs) idMap[read.id] = own.id;
};

const restoreBelow = <Item extends TreeItem>(scope: Scope, existing: TreeItem, incoming: Item): Item => {
  const findOwn = createOwnSearch(scope, existing, incoming);
  const restore = (field: Field): Field => {
    const known = findOwn(field);
    if (!known) return field;
    // A field without a name is only recognized by its id.
    const successor = field.name ? field : { ...field, id: known.id };
    scope.joining.idMap[field.id] = known.id;
    if (isReference(field) && !(known.refType === 'model' && canBeUnfolded(scope, field))) return successor;
    if (!isReference(known)) return restoreBelow(scope, known, field);

    // A reference can't say that it may be null.
    const filled = withoutNull(field);
    const content = known.refType === 'model' ? asModelDefinition(scope, filled) : filled;
    // Keys belong to this place, not to all places that use the definition.
    const listOwn = (item: Field) => omit(getReferenceProperties(scope.target, typeOf(content), item), keysOfName);
    const ofItsOwn = listOwn(content);
    const described = omit(
      scope.isSampled ? mapFieldsBelow(content, withoutNull) : content,
      Object.keys(ofItsOwn),
    ) as Field;
    const definition = findShown(scope, known);
    if (!definition || !(contains(scope, definition, described) || extendDefinition(scope, known, described)))
      return successor;
    pairIds(definition, described, scope.joining);
    return { ...omit(known, Object.keys(listOwn(known))), ...ofItsOwn, id: field.id };
  };
  const properties = incoming.properties && mapList(incoming.properties, restore);
  const definitions =
    existing.definitions && incoming.definitions && restoreBelow(scope, existing.definitions, incoming.definitions);
  return withChanges(incoming, {
    ...(properties && { properties }),
    ...(definitions && { definitions }),
  } as Partial<Item>);
};

/** Schemas may have thousands of definitions that use each other. */
const canBeUnfolded = ({ file }: Scope, field: Field): boolean =>
  field.refType === 'internal' && getUnfoldingDepth(file, field) === Infinity;

/**
 * The field as a definition of the model, which can't refer to the entity's own definitions and gets their content
 * instead.
 */
const asModelDefinition = ({ target, file }: Scope, field: Field): Field => {
  const definitions = { id: 'definitions', properties: [field] };
  const path = [file.id, definitions.id, field.id];
  const replaced = replaceReferences(
    { target, model: { ...file, definitions } },
    [path],
    ({ refType }) => refType === 'internal',
  );
  return findChild(replaced, path) ?? field;
};

/**
 * Adds the fields to a definition that only the file has. Does nothing if the common fields differ, or if there are
 * none.
 */
const extendDefinition = (scope: Scope, { ref = '', refType, referenceDiff }: Field, found: Field): boolean => {
  const { target, joining } = scope;
  const holder = refType === 'internal' ? 'holder' : 'model';
  const block = scope[holder].definitions;
  const definition = indexById(block?.properties).get(ref);
  const shared = definition && pickKnown(scope, definition, found);
  if (!block?.properties || !definition || isReference(definition) || referenceDiff || scope.readIds.has(ref))
    return false;
  if (!shared?.properties?.length || !contains(scope, definition, shared)) return false;

  pairIds(definition, found, joining);
  // Other users of the definition may lack the new fields.
  const read = mapFieldsBelow(replaceIdsByMap(joining.idMap, found), (field) => omit(field, ['required']));
  const extended = joinItem(definition, pick(read, ['id', 'type', 'childType', 'properties']) as Definition, {
    target,
    category: 'field',
  });
  const definitions = { ...block, properties: changeById(block.properties, ref, () => extended) };
  if (holder === 'holder') scope.holder = { ...scope.holder, definitions };
  else scope.model = { ...scope.model, definitions };
  for (const [id = ''] of definition.definitionRefs ?? []) joining.changed.set(id, 'merge');
  return true;
};

const pickKnown = <Item extends TreeItem>(scope: Scope, own: TreeItem, found: Item): Item => {
  const fields = findPartners(own.properties, found.properties, scope.joining);
  const properties = found.properties?.flatMap((field) => {
    const partner = fields.get(field.id);
    return partner ? pickKnown(scope, partner, field) : [];
  });
  return properties ? { ...found, properties } : found;
};

/** The definition at the end of all references. Nothing if it can't be found. */
const findShown = ({ model }: Scope, item: TreeItem): Definition | undefined => {
  const shown = getShownDefinition(model, item);
  return isReference(shown) ? undefined : (shown as Definition);
};

/**
 * Creates a function that finds the model's field for one of the file. Items and alternatives are compared by content,
 * so references among them are replaced by what they refer to, unless both sides have the same ones.
 */
const createOwnSearch = (scope: Scope, { properties: own }: TreeItem, found: TreeItem) => {
  const show = (model: Model, fields: readonly Field[] = [], others: readonly Field[] = []): readonly Field[] => {
    const known = new Set(others.map(({ $ref }) => $ref));
    return fields.map((field) => {
      const isHidden = isReference(field) && isAlternative(field) && !known.has(field.$ref);
      const shown = isHidden ? getShownDefinition(model, field) : field;
      return isReference(shown) ? field : ({ ...shown, ...pick(field, ['id', 'arrayItem', 'subschema']) } as Field);
    });
  };
  const partners = findPartners(
    show(scope.model, own, found.properties),
    show(scope.file, found.properties, own),
    scope.joining,
  );
  return ({ id }: Field): Field | undefined => indexById(own).get(partners.get(id)?.id ?? '');
};

/**
 * Whether everything that the file says of the field is true of the known one, too. That a field may be null
 * contradicts no definition.
 */
const contains = (scope: Scope, known: TreeItem, found: TreeItem): boolean => {
  if (isReference(found)) return found.$ref === known.$ref;
  const own = findShown(scope, known);
  if (!own) return false;
  if (!hasKnownType(found)) return true;
  // A few documents may show only one of the types that a field can have.
  const isOneOfSeveral = own.type === 'multiple' && found.type !== 'multiple';
  return isOneOfSeveral
    ? listByType(own).some((each) => containsType(scope, each, found))
    : containsType(scope, own, found);
};

const listByType = (field: TreeItem): readonly TreeItem[] =>
  (getAlternatives(field) ?? []).map((each) => {
    const holder = field.properties?.find((child) => child.multipleParentType === each.type);
    return { ...each, properties: holder?.properties ?? [] };
  });

const containsType = (scope: Scope, own: TreeItem, found: TreeItem): boolean => {
  // In a few documents, all values may happen to be texts or whole numbers. A database knows the types of its columns.
  const showsAll = scope.joining.isOfDatabase && !scope.isSampled;
  if (!showsAll && canHold(scope.target, own, found) && isBlank(found.properties)) return true;
  // From documents, values other than types and fields are only the defaults of a new field.
  const isDefault = (keyword: string): boolean =>
    scope.isSampled && (getProperty(own, keyword) === undefined || keyword === 'additionalProperties');
  const isSaid = ([keyword, value]: [string, unknown]): boolean =>
    ofThePlace.has(keyword) ||
    saysNothing(keyword, value) ||
    isAlike(getProperty(own, keyword) ?? false, value) ||
    isDefault(keyword);
  if (typeOf(own) !== typeOf(found)) return false;
  const { incoming, lost } = replaceSizesTogether(own, found, scope.joining);
  if (lost.length > 0 || !Object.entries(incoming).every(isSaid)) return false;

  const findOwn = createOwnSearch(scope, own, found);
  const hasField = (field: Field): boolean => {
    const partner = findOwn(field);
    return partner !== undefined && contains(scope, partner, field);
  };
  const hasAlternative = (each: Field): boolean =>
    getAlternatives(own)?.some((other) => containsType(scope, other, each)) ?? false;
  return (found.properties ?? []).every(hasField) && (getAlternatives(found) ?? []).every(hasAlternative);
};

const keysOfName = ['name', 'code', 'displayName', 'isActivated'];

/** Keywords that may differ from the definition, or that are compared separately. */
const ofThePlace: ReadonlySet<string> = new Set(
  'id name code required compositeKey sample examples sources quorvelanMeta isActivated arrayItem subschema properties multipleTypes'.split(
    ' ',
  ),
);
