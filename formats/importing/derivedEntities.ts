import { memoize } from '../../common/memoize.ts';
import { isEqual } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isBlank, omit, pick } from '../../model/objects.ts';
import { referenceOnlyKeys } from '../../model/propertyRoles.ts';
import {
  digestPlace,
  digestStatement,
  findEntry,
  getPlaceOfEntry,
  getSourceNotes,
  joinDigests,
  splitDigest,
  toldToPolyglot,
  withSourceNotes,
  type Statement,
} from '../../model/sourceDigest.ts';
import { findFieldById, indexFields } from '../../modelling/fieldIndex.ts';
import { typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getDefinitionByReference, isReference } from '../../modelling/navigation.ts';
import { getOriginId, originKeys } from '../../modelling/polyglot/links.ts';
import { getFieldHolder } from '../../modelling/references/chains.ts';
import { resolveEntityReferenceDiff, resolvePolyglotReference } from '../../modelling/references/polyglot.ts';
import { isReferenceToPolyglot } from '../../modelling/references/referenceKinds.ts';
import { getStandardType } from '../jsonSchema/standardTypes.ts';
import { note, readNotes } from '../reading/objectNotes.ts';
import { isSameInJson } from './compareTypes.ts';
import type { Decision } from './conflicts.ts';
import { isAlternative } from './findPartners.ts';
import type { Joining } from './joining.ts';
import { createFinderWithin } from './namesOfModel.ts';
import { describeType, listPlaces, listStatements, stateType } from './statements.ts';

// Entities that stand for a definition, and what derives from a polyglot model, stay references when an import changes
// them: the import works on the content that they show, and the result becomes their differences.

/** The content of an entity that stands for a definition, or of what derives from a polyglot model, or else the item. */
export const getShownContent = (model: Model, item: TreeItem): TreeItem => {
  const isEntity = indexById(model.collections).has(item.id);
  if (isEntity && isReference(item) && !isReferenceToPolyglot(item)) return showFieldsOfDefinition(model, item);

  const isWhole = isEntity || indexById(model.definitions?.properties).has(item.id);
  const isDerived = isReferenceToPolyglot(item) && isWhole;
  const definition = isDerived && getDefinitionByReference(item, model, 'stored');
  if (!definition) return item;

  const { properties, definitions } = resolveEntityReferenceDiff({ model, reference: item }) ?? definition;
  const shown = resolvePolyglotReference(item, definition);
  return { ...shown, properties, definitions };
};

/** All that isn't a field is the entity's own. */
const showFieldsOfDefinition = (model: Model, entity: TreeItem): TreeItem => {
  const { holder } = getFieldHolder(model, entity);
  return isReference(holder)
    ? entity
    : { ...omit<TreeItem>(entity, referenceOnlyKeys), type: 'object', properties: holder.properties ?? [] };
};

export const listShownEntities = memoize((model: Model): readonly TreeItem[] =>
  (model.collections ?? []).map((entity) => getShownContent(model, entity)),
);

/**
 * The item with the mark of the polyglot object that the existing one derives from. Containers, views and relationships
 * have their own content, and only name that object.
 */
export const withOriginOf = <Item extends object>(existing: object | undefined, item: Item): Item =>
  existing && getOriginId(existing as TreeItem) ? { ...item, ...pick(existing, originKeys) } : item;

/**
 * Restores references to polyglot definitions that now lead through one of the model's own definitions. That isn't a
 * difference.
 */
export const restorePolyglotReferences = (model: Model, shown: TreeItem, content: TreeItem): TreeItem =>
  mapFieldsBelow(content, (field) => {
    const before = field.refType === 'model' && findFieldById(shown, field.id);
    const definition = indexById(model.definitions?.properties).get(field.ref ?? '');
    return before &&
      isReferenceToPolyglot(before) &&
      isReferenceToPolyglot(definition) &&
      definition?.ref === before.ref
      ? { ...omit(field, referenceOnlyKeys), ...pick(before, referenceOnlyKeys) }
      : field;
  });

/**
 * The model with what a source has told its polyglot model, as this target says it: there, the types and the items of
 * lists have other names. What that couldn't hand on, such as a limit, is still news.
 */
export const translateNotes = (
  model: Model,
  decisions: readonly Decision<TreeItem>[],
  { target, ...about }: Joining,
): Model => {
  const digests = decisions.flatMap(({ item, existing }) => {
    const notes = existing && getSourceNotes(model, existing.id);
    const text = notes?.[about.source] ?? '';
    const definition =
      findEntry(text, toldToPolyglot.place) && getDefinitionByReference(existing ?? item, model, 'stored');
    if (!existing || !definition) return [];

    const digest = readNotes(model, existing.id, about);
    const places = listPlaces(item);
    const placesThere = listPlaces(asInPolyglot(target, item));
    const findDefined = createFinderWithin(digest, definition);
    const findShown = createFinderWithin(digest, getShownContent(model, existing));
    const placesOfDefined = new Map(listPlaces(definition));
    const ofFields = [...indexFields(item).values()].flatMap(({ field }): readonly Statement[] => {
      const [place = '', placeThere = ''] = [places, placesThere].map((each) => each.get(field.id));
      const defined = findDefined(placeThere);
      const shown = findShown(placeThere);
      if (defined) placesOfDefined.set(defined.id, placeThere);
      return [
        ...(defined && hasSameType(target, defined, field) ? [stateType(target, field, place)] : []),
        ...[defined, shown].flatMap((origin) => (origin ? note(`id ${origin.id}`, place) : [])),
      ];
    });
    const held = new Set(
      listStatements(target, definition, { places: placesOfDefined, isOfModel: true }).map(({ place }) => place),
    );
    const now = listStatements(target, item, { places });
    const before = listStatements(target, item, { places: placesThere });
    const isSaid = (statement: Statement | undefined): boolean =>
      statement !== undefined && held.has(statement.place) && digest.hasSaid(statement);
    const said = now.filter((_, index) => isSaid(before[index]));
    const untold = new Set(before.filter((each) => !isSaid(each)).map(({ place }) => digestPlace(place)));
    const left = splitDigest(text).filter((entry) => !untold.has(getPlaceOfEntry(entry)));
    const translated = joinDigests(left.join(''), [...said, ...ofFields].map(digestStatement).join(''));
    return [[existing.id, { ...notes, [about.source]: translated }] as const];
  });
  return withSourceNotes(model, digests);
};

const hasSameType = (target: TargetConfigs, defined: TreeItem, read: TreeItem): boolean =>
  isEqual(describeType(target, defined), describeType(target, read)) ||
  isSameInJson(target, defined, read) ||
  // Only its values tell which type it has.
  (typeOf(read) === 'any' && ['enum', 'const'].some((keyword) => !isBlank(getProperty(read, keyword))));

const asInPolyglot = (target: TargetConfigs, item: TreeItem): TreeItem =>
  mapFieldsBelow(item, (field) =>
    isAlternative(field)
      ? { ...omit<Field>(field, ['childType', 'mode']), type: getStandardType(target, field).type ?? '' }
      : field,
  );
