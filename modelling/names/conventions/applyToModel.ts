/*
 * Applies a naming convention to a whole model and returns a changed copy. The definitions from
 * polyglot models are named first, because the entities that refer to them store only differences,
 * which are worked out against the new names. Containers, entities, views and relationships
 * follow, and graph edges take their names from the relationships. Each item goes through
 * `nameItem`, which decides whether it is named and which of its two names leads. Reference names
 * and the name checks come last, as they need the finished names.
 */
import { mapBreathing, type Breathe } from '../../../common/breathe.ts';
import { checkFeature } from '../../../config/features/features.ts';
import type { Definition, TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import { mapFieldsBelow } from '../../../model/mapFields.ts';
import type { Model } from '../../../model/model.ts';
import { isBlank, omit, pick, textOf, withChanges } from '../../../model/objects.ts';
import { checkNamesBelow, checkNamesOfObjects } from '../../checks/checkAllNames.ts';
import type { ModelOfTarget } from '../../edits/modelOfTarget.ts';
import { changeInReference } from '../../edits/referenceDifferences.ts';
import { isReferenceToPolyglot } from '../../references/referenceKinds.ts';
import { updateReferenceNames } from '../../references/referenceNames.ts';
import { coupleNames, type BusinessKey, type NamedItem } from '../coupledNames.ts';
import { canEntityBeCoupled } from '../nameCoupling.ts';
import { type NamingConvention, pickNaming } from './namingOptions.ts';

/**
 * With `coupled_names`, only items whose `namingConvention` is already set are renamed, and each
 * keeps its own direction. Items found in `former` are handled before this scope is looked at.
 */
export interface NamingScope {
  readonly applyTo: 'entire_model' | 'coupled_names';
  /** Only used where the convention couples no names, since a coupled name would be derived again at once. */
  readonly clearTechnicalNames?: boolean;
}

interface ModelNaming extends ModelOfTarget, NamingScope {
  readonly convention: NamingConvention;
  /** Items as they were named before, by id. These are only renamed where their leading name has changed since. */
  readonly former?: ReadonlyMap<Id, NamedItem>;
  /** Hears of each name that followed no other one, and is replaced. */
  readonly onReplace?: (name: string) => void;
  /**
   * Awaited between the steps of long lists, so that naming a large model doesn't block everything
   * else.
   */
  readonly breathe: Breathe;
}

/**
 * Names the items of a model by a convention. Items from a polyglot model get the names that the next update would give
 * them, and definitions of other files keep theirs.
 */
export const applyConventionToModel = async (naming: ModelNaming): Promise<Model> => {
  const { target, model, convention, breathe } = naming;
  // Looks up the feature once per level, not once per item. Where a level is disabled, its items
  // come back as the same objects.
  const createNamer = (
    level: 'model' | 'container' | 'entity' | 'field' | 'relationship',
    businessKey: BusinessKey = 'name',
  ) => {
    const isDisabled = checkFeature(target, `disableNamingConvention.${level}Level`);
    return <Item extends NamedItem>(item: Item): Item => (isDisabled ? item : nameItem(item, businessKey, naming));
  };
  const nameField = createNamer('field');
  const nameFields = <Owner extends TreeItem>(owner: Owner): Owner => {
    // Fields that can't be coupled keep their names, but the walk still covers the fields below
    // the owner.
    const named = mapFieldsBelow(owner, (field) => (canEntityBeCoupled(field, 'field') ? nameField(field) : field));
    // An unchanged owner is returned as it is, which also spares it the name check.
    return named === owner ? owner : checkNamesBelow(target, model, named);
  };
  // Entities and views share one level and so one feature switch, but an entity has its business
  // name in `collectionName`.
  const nameEntity = createNamer('entity', 'collectionName');
  const nameView = createNamer('entity');

  const nameContainer = createNamer('container');
  const nameRelationship = createNamer('relationship');
  const derivedNamers: Partial<Record<string, typeof nameField>> = {
    bucket: nameContainer,
    collection: nameEntity,
    view: nameView,
    relationship: nameRelationship,
    modelDefinition: nameField,
  };
  // A definition without a type is named as a field. One whose type has no namer keeps its own
  // names, while its fields are still named.
  const nameDerived = (definition: Definition): Definition =>
    nameFields(derivedNamers[definition.definitionEntityType ?? 'modelDefinition']?.(definition) ?? definition);

  const { buckets, collections, views, definitions, graphConnections, vodaravoDefinitions: derived } = model;
  const vodaravoDefinitions = derived?.properties
    ? { ...derived, properties: await mapBreathing(derived.properties, nameDerived, breathe) }
    : derived;
  // A reference without differences of its own stores no names to change; its fields get theirs
  // from the definition.
  const nameDifferences = <Owner extends TreeItem>(reference: Owner): Owner =>
    isReferenceToPolyglot(reference) && reference.referenceDiff
      ? changeInReference(withDerived, { reference, fieldPath: [] }, nameFields)
      : reference;
  // `nameDifferences` must work on this model. With `model`, the differences would be taken
  // against the former names of the definitions.
  const withDerived = withChanges(model, { vodaravoDefinitions });
  // Named before the rest, since the graph connections below look up their new names here by id.
  const relationships = model.relationships && mapList(model.relationships, nameRelationship);
  const named = withChanges(createNamer('model', 'modelName')(withDerived), {
    buckets: buckets && mapList(buckets, nameContainer),
    collections:
      collections &&
      (await mapBreathing(collections, (each) => nameDifferences(nameFields(nameEntity(each))), breathe)),
    views: views && (await mapBreathing(views, (view) => nameFields(nameView(view)), breathe)),
    definitions: definitions && nameFields(definitions),
    relationships,
    // The next update then compares with the names that the source's items have here.
    vodaravoModelPaths:
      convention.nameCoupling === 'no'
        ? model.vodaravoModelPaths
        : model.vodaravoModelPaths?.map((row) => ({ ...row, naming: pickNaming(convention) })),
    // The properties of a relationship in a graph are named after it.
    graphConnections: graphConnections?.map((each) =>
      withChanges(nameFields(each), { name: indexById(relationships).get(each.id)?.name ?? each.name }),
    ),
  });
  // One more pause before the last steps, which run without any. References are updated first, so
  // that the check sees their final names.
  await breathe();
  return checkNamesOfObjects(target, updateReferenceNames(named));
};

/**
 * The order of the cases matters: items without any name, then those with former names, then the
 * scope, then clearing, and only then the convention's own direction.
 */
const nameItem = <Item extends NamedItem>(
  item: Item,
  businessKey: BusinessKey,
  { convention, applyTo, clearTechnicalNames, former, onReplace }: ModelNaming,
): Item => {
  // The key of the name that follows, `code` or the business key, or nothing if the names aren't
  // coupled.
  const present = item.quorvelanMeta?.namingConvention;
  const couple = (named: Item, follower: string) => coupleNames(named, businessKey, { follower, convention });
  if (!item[businessKey] && !item['code']) return item;
  const known = former?.get(String(item['id']));
  if (known) return updateKnownName(item, known, { businessKey, convention });
  if (applyTo === 'coupled_names' && !present) return item;

  if (convention.nameCoupling === 'no' && clearTechnicalNames) {
    // The coupling has to end before the code is cleared. An item that has only the code `ORD`
    // gets `ORD` as its business name, so it doesn't lose its only name.
    const free = present ? couple(item, '') : item;
    return item['code'] ? { ...free, [businessKey]: item[businessKey] || item['code'], code: '' } : free;
  }
  // The item's own direction wins over that of the convention, even where the convention couples
  // no names.
  if (present && applyTo === 'coupled_names') return couple(item, present);
  if (convention.nameCoupling === 'no') return present ? couple(item, '') : item;

  // Where an item has only one name, that name leads.
  const [leader, follower] =
    convention.nameCoupling === 'businessToTechnical' ? [businessKey, 'code'] : ['code', businessKey];
  // With `businessToTechnical`, an item that has only the code `order_id` first gets this as its
  // name, and its code is then derived from that name.
  const named = couple(item[leader] ? item : { ...item, [leader]: item[follower] }, follower);
  const before = textOf(item[follower]);
  // If an uncoupled code `oid` becomes `ORDER_ID`, `oid` is reported. A code that was already
  // coupled to the name is replaced silently, as it was derived anyway.
  if (before && present !== follower && named[follower] !== before) onReplace?.(before);
  return named;
};

/**
 * Compares the leading name with the former one. If it has changed, a coupled follower is derived
 * again and an uncoupled item stays as it is; otherwise both former names come back.
 */
const updateKnownName = <Item extends NamedItem>(
  item: Item,
  known: NamedItem,
  { businessKey, convention }: { readonly businessKey: BusinessKey; readonly convention: NamingConvention },
): Item => {
  const follower = known.quorvelanMeta?.namingConvention;
  // Decides which name leads if the former item had no coupling. Unless the convention is
  // `technicalToBusiness`, that is the business name.
  const usual = convention.nameCoupling === 'technicalToBusiness' ? businessKey : 'code';
  const [leader, other] = (follower ?? usual) === 'code' ? [businessKey, 'code'] : ['code', businessKey];
  const withLeader = item[leader] ? item : { ...item, [leader]: item[other] };
  if (withLeader[leader] !== known[leader]) {
    return follower ? coupleNames(withLeader, businessKey, { follower, convention }) : item;
  }

  // For example, a former `Buyer` with code `BYR` gets `BYR` back if the item still says `Buyer`,
  // whatever its code is now.
  const names = [businessKey, 'code'];
  // Other metadata is taken from the present item; only the coupling comes from the former one.
  const meta = omit(item.quorvelanMeta ?? {}, ['namingConvention']);
  // Without this, an item that never had metadata would end up with an empty object and look
  // changed.
  const isBare = isBlank(meta) && !known.quorvelanMeta;
  return {
    ...omit(item, [...names, 'quorvelanMeta']),
    ...pick(known, names),
    ...(!isBare && { quorvelanMeta: { ...meta, ...(follower && { namingConvention: follower }) } }),
  };
};
