import { mapBreathing } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeById, mapList } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { isBlank, omit, pick, withChanges } from '../../model/objects.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { findChild } from '../../modelling/edits/fieldTree.ts';
import { leaveInternalDefinitions } from '../../modelling/edits/referenceUse.ts';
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
import { holds } from './keepTypes.ts';
import { mergeItem, saysNothing, settleSizes, tellsType } from './mergeItems.ts';
import { getAlternatives, pairIds } from './pairIds.ts';

interface Scope {
  readonly target: TargetConfigs;
  readonly joining: Joining;
  readonly isSampled: boolean;
  /** The model's definitions that the file has itself. */
  readonly readIds: ReadonlySet<Id>;
  /** What is looked through, as the file has it, in a model of its own. */
  readonly file: Model;
  /** Their definitions grow while the file is looked through. */
  model: Model;
  holder: TreeItem;
}

/**
 * Documents know no definitions. What they have at the place of a reference is that reference again, as long as nothing
 * of it contradicts the definition: else each merge would undo the work of whoever made the definition. Fields that the
 * definition lacks are added to it.
 */
export const keepReferences = async (
  model: Model,
  { entities, definitions }: Pick<ObjectDecisions, 'entities' | 'definitions'>,
  joining: Joining,
) => {
  const { id, appTarget, modelName } = model;
  let extended = model;
  const readIds = new Set(definitions.flatMap(({ existing }) => existing?.id ?? []));
  const keep = <Item extends TreeItem>(decision: Decision<Item>): Decision<Item> => {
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
    const read = keepBelow(scope, arranged, item);
    extended = scope.model;
    return { ...decision, item: read, arranged: scope.holder };
  };
  const kept = {
    entities: await mapBreathing(entities, keep, joining.breathe),
    definitions: await mapBreathing(definitions, keep, joining.breathe),
  };
  return { model: extended, ...kept };
};

/** What a definition gets from the file may refer to others of the entity. */
const pairOwnDefinitions = (existing: TreeItem, incoming: TreeItem, joining: Joining): void => {
  const { idMap } = joining;
  idMap[incoming.id] = existing.id;
  if (!existing.definitions || !incoming.definitions) return;

  idMap[incoming.definitions.id] = existing.definitions.id;
  const pairs = pairFields(existing.definitions.properties, incoming.definitions.properties, joining);
  for (const [own, read] of pairs) idMap[read.id] = own.id;
};

const keepBelow = <Item extends TreeItem>(scope: Scope, existing: TreeItem, incoming: Item): Item => {
  const findOwn = createOwnSearch(scope, existing, incoming);
  const keep = (field: Field): Field => {
    const known = findOwn(field);
    if (!known) return field;
    // Without a name, only its id tells whose place it takes.
    const successor = field.name ? field : { ...field, id: known.id };
    scope.joining.idMap[field.id] = known.id;
    if (isReference(field) && !(known.refType === 'model' && canBeUnfolded(scope, field))) return successor;
    if (!isReference(known)) return keepBelow(scope, known, field);

    // A reference can't say that it may be null.
    const filled = withoutNull(field);
    const content = known.refType === 'model' ? asModelDefinition(scope, filled) : filled;
    // Keys are those of the place, and not of all that are like it.
    const listOwn = (item: Field) => omit(getReferenceProperties(scope.target, typeOf(content), item), keysOfName);
    const ofItsOwn = listOwn(content);
    const told = omit(scope.isSampled ? mapFieldsBelow(content, withoutNull) : content, Object.keys(ofItsOwn)) as Field;
    const definition = findShown(scope, known);
    if (!definition || !(says(scope, definition, told) || extendDefinition(scope, known, told))) return successor;
    pairIds(definition, told, scope.joining);
    return { ...omit(known, Object.keys(listOwn(known))), ...ofItsOwn, id: field.id };
  };
  const properties = incoming.properties && mapList(incoming.properties, keep);
  const definitions =
    existing.definitions && incoming.definitions && keepBelow(scope, existing.definitions, incoming.definitions);
  return withChanges(incoming, {
    ...(properties && { properties }),
    ...(definitions && { definitions }),
  } as Partial<Item>);
};

/** Schemas may have thousands of definitions that use each other. */
const canBeUnfolded = ({ file }: Scope, field: Field): boolean =>
  field.refType === 'internal' && getUnfoldingDepth(file, field) === Infinity;

/** A definition of the model has what the entity's own definitions hold, in place of references to these. */
const asModelDefinition = ({ target, file }: Scope, field: Field): Field => {
  const definitions = { id: 'definitions', properties: [field] };
  const path = [file.id, definitions.id, field.id];
  return findChild(leaveInternalDefinitions(target, { ...file, definitions }, path), path) ?? field;
};

/** Gives the definition the fields that only the file has, unless the two differ in others, or have none in common. */
const extendDefinition = (scope: Scope, { ref = '', refType, referenceDiff }: Field, found: Field): boolean => {
  const { target, joining } = scope;
  const holder = refType === 'internal' ? 'holder' : 'model';
  const block = scope[holder].definitions;
  const definition = indexById(block?.properties).get(ref);
  const shared = definition && pickKnown(scope, definition, found);
  if (!block?.properties || !definition || isReference(definition) || referenceDiff || scope.readIds.has(ref))
    return false;
  if (!shared?.properties?.length || !says(scope, definition, shared)) return false;

  pairIds(definition, found, joining);
  // Other places may lack what is new.
  const read = mapFieldsBelow(replaceIdsByMap(joining.idMap, found), (field) => omit(field, ['required']));
  const extended = mergeItem(definition, pick(read, ['id', 'type', 'childType', 'properties']) as Definition, {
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

/** What an item is in the end, unless nobody knows. */
const findShown = ({ model }: Scope, item: TreeItem): Definition | undefined => {
  const shown = getShownDefinition(model, item);
  return isReference(shown) ? undefined : (shown as Definition);
};

/** Items and alternatives are told apart by what they hold, which references don't show, unless both sides have them. */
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

/** Whether the file tells nothing of the field that isn't known. That it may be null contradicts no definition. */
const says = (scope: Scope, known: TreeItem, found: TreeItem): boolean => {
  if (isReference(found)) return found.$ref === known.$ref;
  const own = findShown(scope, known);
  if (!own) return false;
  if (!tellsType(found)) return true;
  // A few documents may show only one of the types that a field can have.
  const isOneOfSeveral = own.type === 'multiple' && found.type !== 'multiple';
  return isOneOfSeveral
    ? listByType(own).some((each) => saysOfType(scope, each, found))
    : saysOfType(scope, own, found);
};

const listByType = (field: TreeItem): readonly TreeItem[] =>
  (getAlternatives(field) ?? []).map((each) => {
    const holder = field.properties?.find((child) => child['multipleParentType'] === each.type);
    return { ...each, properties: holder?.properties ?? [] };
  });

const saysOfType = (scope: Scope, own: TreeItem, found: TreeItem): boolean => {
  // The values of a few documents may happen to be texts, or whole numbers.
  if (holds(scope.target, own, found) && isBlank(found.properties)) return true;
  // Beside types and fields, documents bring nothing but what any new field has.
  const isDefault = (keyword: string): boolean =>
    scope.isSampled && (own[keyword] === undefined || keyword === 'additionalProperties');
  const isSaid = ([keyword, value]: [string, unknown]): boolean =>
    ofThePlace.has(keyword) ||
    saysNothing(keyword, value) ||
    isAlike(own[keyword] ?? false, value) ||
    isDefault(keyword);
  if (typeOf(own) !== typeOf(found)) return false;
  const { incoming, lost } = settleSizes(own, found, scope.joining);
  if (lost.length > 0 || !Object.entries(incoming).every(isSaid)) return false;

  const findOwn = createOwnSearch(scope, own, found);
  const hasField = (field: Field): boolean => {
    const partner = findOwn(field);
    return partner !== undefined && says(scope, partner, field);
  };
  const hasAlternative = (each: Field): boolean =>
    getAlternatives(own)?.some((other) => saysOfType(scope, other, each)) ?? false;
  return (found.properties ?? []).every(hasField) && (getAlternatives(found) ?? []).every(hasAlternative);
};

const keysOfName = ['name', 'code', 'displayName', 'isActivated'];

/** What the definition may say otherwise, or what is compared on its own. */
const ofThePlace: ReadonlySet<string> = new Set(
  'id name code required compositeKey sample examples sources quorvelanMeta isActivated arrayItem subschema properties multipleTypes'.split(
    ' ',
  ),
);
