import type { AnyItem, Definition } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, omit, pick } from '../../model/objects.ts';
import { referenceOnlyKeys } from '../../model/propertyRoles.ts';
import { isGroup } from '../../model/referenceDiff.ts';
import { getDefinitionByReference } from '../navigation.ts';
import { getNotDuplicatedValues } from '../references/differentValues.ts';
import { resolvePolyglotReference } from '../references/polyglot.ts';
import { isReferenceToPolyglot } from '../references/referenceKinds.ts';

/**
 * Applies an edit to an entity, view or container as it is shown. A derived one stores only those rows of its groups
 * (indexes, keys, users) that differ from its polyglot definition, so that updates still change the others.
 */
export const changeShownItem = (model: Model, item: AnyItem, change: (item: AnyItem) => AnyItem): AnyItem => {
  const definition = findOrigin(model, item);
  if (!definition) return change(item);

  const shown = getShownItem(model, item);
  const changed = change(shown);
  const keys = [...new Set([...Object.keys(shown), ...Object.keys(changed)])].filter(
    (key) => changed[key] !== shown[key],
  );

  return keys.reduce((reference, key): AnyItem => {
    if (!isGroup(changed[key] ?? shown[key])) {
      return Object.hasOwn(changed, key) ? { ...reference, [key]: changed[key] } : omit(reference, [key]);
    }
    const rows = getNotDuplicatedValues({ [key]: changed[key] ?? [] }, { [key]: getProperty(definition, key) ?? [] });
    return { ...omit(reference, [key]), referenceDiff: { ...omit(reference.referenceDiff ?? {}, [key]), ...rows } };
  }, item);
};

/** An entity, view or container with the properties that its polyglot definition gives it. Its fields stay there. */
export const getShownItem = (model: Model, item: AnyItem): AnyItem => {
  const definition = findOrigin(model, item);

  return definition ? { ...resolvePolyglotReference(item, definition, false), ...pick(item, referenceOnlyKeys) } : item;
};

const findOrigin = (model: Model, item: AnyItem): Definition | undefined =>
  isReferenceToPolyglot(item) ? getDefinitionByReference(item, model, 'stored') : undefined;
