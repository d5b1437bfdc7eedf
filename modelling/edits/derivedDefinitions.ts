import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, omit, pick } from '../../model/objects.ts';
import { referenceOnlyKeys } from '../../model/propertyRoles.ts';
import { isSamePath } from '../itemPaths.ts';
import { getDefinitionByReference } from '../navigation.ts';
import { getNotDuplicatedValues } from '../references/differentValues.ts';
import { filterRedundantReferenceDiff } from '../references/editDiff.ts';
import { resolvePolyglotReference } from '../references/polyglot.ts';
import { isCrossTargetReference, isReferenceToPolyglot } from '../references/referenceKinds.ts';

// A derived model definition is stored as a reference. It is shown as a field of its type, with a length or a default
// that may differ here. The differences hold wherever the definition is used.

/** The polyglot definition that the model definition of this id was derived from. */
export const findPolyglotDefinition = (model: Model, { id }: Pick<TreeItem, 'id'>): Definition | undefined => {
  const stored = indexById(model.definitions?.properties).get(id);
  return stored && isReferenceToPolyglot(stored) && !isCrossTargetReference(stored, model)
    ? getDefinitionByReference(stored, model, 'stored')
    : undefined;
};

/**
 * The path at which a reference's definition is shown and edited. Polyglot definitions aren't shown themselves: the
 * model definition that was derived from one stands for it, if there is one.
 */
export const findDefinitionPlace = (model: Model, { id, refIdPath }: TreeItem): IdPath | undefined => {
  const { definitions, vodaravoDefinitions } = model;
  if (!refIdPath || !vodaravoDefinitions || refIdPath[1] !== vodaravoDefinitions.id) return refIdPath;

  const derived = definitions?.properties?.find((each) => isSamePath(each.refIdPath ?? [], refIdPath));
  return definitions && derived && derived.id !== id ? [model.id, definitions.id, derived.id] : undefined;
};

/**
 * A derived definition with the type and the values of its polyglot definition, and still with the reference to that.
 * Any other field is returned as it is.
 */
export const getDerivedDefinition = (model: Model, field: Field): Field => {
  const definition = findPolyglotDefinition(model, field);
  if (!definition) return field;

  const origin = omit(pick(field, referenceOnlyKeys), ['type']);
  return { ...resolvePolyglotReference(field, definition), ...origin } as Field;
};

/** Applies an edit to the values that are shown, and stores the differences. */
export const changeDerivedDefinition = (model: Model, field: Field, change: (field: Field) => Field): Field => {
  const definition = findPolyglotDefinition(model, field);
  if (!definition) return change(field);

  const shown = getDerivedDefinition(model, field);
  const changed = change(shown);
  const keys = Object.keys({ ...shown, ...changed }).filter(
    (key) => getProperty(changed, key) !== getProperty(shown, key),
  );
  if (keys.length === 0) return field;

  const { own = [], lent = [] } = Object.groupBy(keys, (key) => (key in field || ownKeys.has(key) ? 'own' : 'lent'));
  const edited = { ...omit(field, own), ...pick(changed, own) };
  const different = getNotDuplicatedValues(pick(changed, lent), pick(definition, lent));

  return filterRedundantReferenceDiff({
    ...edited,
    referenceDiff: { ...omit(edited.referenceDiff ?? {}, lent), ...different },
  });
};

const ownKeys: ReadonlySet<string> = new Set(['name', 'code', 'error', 'quorvelanMeta', 'refDescription']);
