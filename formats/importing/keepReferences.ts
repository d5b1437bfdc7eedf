import { isEqual } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { isBlank } from '../../model/objects.ts';
import { typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getDefinitionByReference, isReference } from '../../modelling/navigation.ts';
import { getStandardType } from '../jsonSchema/standardTypes.ts';
import type { Decision } from './conflicts.ts';
import { getAlternatives, getFieldKey, pairIds, type Pairing } from './pairIds.ts';

interface Scope {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly pairing: Pairing;
}

/**
 * Documents know no definitions. What they have at the place of a reference is that reference again, as long as its
 * definition says all of it: else each merge would undo the work of whoever made the definition.
 */
export const keepReferences = (
  model: Model,
  entities: readonly Decision<Entity>[],
  { target, ...pairing }: Pairing & Pick<Scope, 'target'>,
): readonly Decision<Entity>[] =>
  entities.map((decision) => {
    const { item, arranged, strategy } = decision;
    return arranged && strategy === 'merge'
      ? { ...decision, item: keepBelow({ target, model, pairing }, arranged, item) }
      : decision;
  });

const keepBelow = <Item extends TreeItem>(scope: Scope, existing: TreeItem, incoming: Item): Item => {
  const { model, pairing } = scope;
  const own = groupByName(existing.properties, pairing);
  const properties = incoming.properties?.map((field): Field => {
    const named = own.get(getFieldKey(field, pairing.displayName));
    const isItem = field.arrayItem && (!named || isReference(named));
    const known = isItem ? findReferenceOfItem(scope, existing, field) : named;
    if (!known || isReference(field)) return field;
    if (!isReference(known)) return keepBelow(scope, known, field);

    const definition = getDefinitionByReference(known, model);
    // Without a name, only its id tells whose place it takes.
    if (!definition || !says(scope, definition, field)) return isItem ? { ...field, id: known.id } : field;
    pairIds(definition, field, pairing);
    return { ...known, id: field.id, ...(field.required !== undefined && { required: field.required }) };
  });
  return properties?.some((field, index) => field !== incoming.properties?.[index])
    ? { ...incoming, properties }
    : incoming;
};

/** The items of an array are told apart by their types, which references don't show. */
const findReferenceOfItem = (scope: Scope, { properties = [] }: TreeItem, item: Field): Field | undefined => {
  const ofItems = properties.filter((each) => each.arrayItem && isReference(each));
  const hasItsType = (each: Field): boolean =>
    typeOf(getDefinitionByReference(each, scope.model) ?? each) === typeOf(item);

  return ofItems.find((each) => says(scope, each, item)) ?? ofItems.find(hasItsType);
};

const groupByName = (fields: readonly Field[] = [], { displayName }: Pairing): ReadonlyMap<string, Field> =>
  new Map(fields.map((field) => [getFieldKey(field, displayName), field]));

/** Whether the file tells nothing of the field that isn't known. */
const says = (scope: Scope, known: TreeItem, found: TreeItem): boolean => {
  const own = isReference(known) ? getDefinitionByReference(known, scope.model) : known;
  if (!own) return false;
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
  if (isWider(scope, own, found)) return true;
  const isSaid = ([keyword, value]: [string, unknown]): boolean =>
    ofThePlace.has(keyword) || isBlank(value) || isEqual(own[keyword], value);
  if (typeOf(own) !== typeOf(found) || !Object.entries(found).every(isSaid)) return false;

  const fields = groupByName(own.properties, scope.pairing);
  const hasField = (field: Field): boolean => {
    const partner = fields.get(getFieldKey(field, scope.pairing.displayName));
    return partner !== undefined && says(scope, partner, field);
  };
  const hasAlternative = (each: Field): boolean =>
    getAlternatives(own)?.some((other) => saysOfType(scope, other, each)) ?? false;
  return (found.properties ?? []).every(hasField) && (getAlternatives(found) ?? []).every(hasAlternative);
};

/** The values of a few documents may happen to be texts, or whole numbers. */
const isWider = ({ target }: Scope, own: TreeItem, found: TreeItem): boolean => {
  if (own.type === 'any') return isBlank(found.properties);
  const [known, shown] = [own, found].map((item) => getStandardType(target, item).type);
  return known === 'number' && shown === 'integer';
};

/** What the definition may say otherwise, or what is compared on its own. */
const ofThePlace: ReadonlySet<string> = new Set(
  'id name code required sample examples sources quorvelanMeta isActivated arrayItem properties multipleTypes'.split(
    ' ',
  ),
);
