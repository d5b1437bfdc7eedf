/*
 * Recognizes models of an old MarkLogic plugin and dissolves the key fields of their entities.
 * `hasOldMarkLogicKeys` decides whether `adaptModel` calls the conversion. That one collects the
 * keys before `withoutKeys` takes them out, because their ids decide which relationships end and
 * which steps are cut from the paths to fields.
 */
import { getProperty } from '../../../model/objects.ts';
import coerce from 'semver/functions/coerce.js';
import gt from 'semver/functions/gt.js';
import type { Entity } from '../../../model/entity.ts';
import type { Definition, Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import { mapFields } from '../../../model/mapFields.ts';
import type { Model } from '../../../model/model.ts';
import { getFieldPaths } from '../../../model/relationship.ts';
import type { ModelOfTarget } from '../../../modelling/edits/modelOfTarget.ts';
import { mapEntities } from './eachEntity.ts';

/** Up to 0.1.7, that plugin gave each entity fields as keys: one contained all its content, the others its format. */
export const hasOldMarkLogicKeys = ({ target, model }: ModelOfTarget): boolean => {
  if (model.appTarget !== 'MARKLOGIC' || target.bucketLevelConfigJSON[0]?.containerLevelKeys?.length) return false;
  const version = coerce(model.pluginInformation?.pluginVersion);
  // A missing or unreadable version counts as old. 0.1.7 itself is still converted, 0.1.8 is not.
  return !version || !gt(version, '0.1.7');
};

/** Moves the content up into the entity. The repairs then update the links of its fields. */
export const fixMarkLogicContainerLevelKeys = (model: Model): Model => {
  const keys = (model.collections ?? []).flatMap(({ properties = [] }) => properties.filter(isKey));
  if (keys.length === 0) return model;

  const contentIds = new Set(keys.filter(holdsContent).map(({ id }) => id));
  const otherIds = new Set(keys.filter((key) => !holdsContent(key)).map(({ id }) => id));
  // A relationship that starts or ends at a key itself has no field left to hold on to, so it goes
  // with the key.
  const ended = new Set(keys.flatMap((key) => [key.parentRelationship, ...(key.childRelationships ?? [])]));
  // Cuts the step of the content key: `orders`, `content`, `id` becomes `orders`, `id`.
  const shorten = (paths: readonly IdPath[]): readonly IdPath[] =>
    paths.map((path) => path.filter((id) => !contentIds.has(id)));

  const relationships = (model.relationships ?? [])
    .filter(({ id }) => !ended.has(id))
    .map((relationship) => ({
      ...relationship,
      parentField: shorten(getFieldPaths(relationship.parentField)),
      childField: shorten(getFieldPaths(relationship.childField)),
    }));
  return mapFields({ ...mapEntities(model, withoutKeys), relationships }, (field: Definition): Definition => {
    // A use of a definition inside a key that is not moved up disappears with that key, while uses
    // inside the content are kept under their shorter path.
    const users = field.definitionRefs?.filter((path) => !path.some((id) => otherIds.has(id)));
    return users ? { ...field, definitionRefs: shorten(users) } : field;
  });
};

const isKey = ({ containerLevelKey }: Field): boolean => Boolean(containerLevelKey);
const holdsContent = ({ content, type }: Field): boolean => Boolean(content) && type !== 'reference';

const withoutKeys = (entity: Entity): Entity => {
  const { properties = [] } = entity;
  const keys = properties.filter(isKey);
  // The value is the sample of the key: one with `_format` and the sample `json` gives the entity
  // `_format: 'json'`. If several keys have the same keyword, the last one wins.
  const formatValues = ['contentType', '_format'].flatMap((keyword) =>
    keys.filter((key) => getProperty(key, keyword) && !holdsContent(key)).map((key) => [keyword, key.sample]),
  );
  // If a file has several such keys, the content of all of them is kept.
  const content = keys.filter(holdsContent).flatMap((key) => key.properties ?? []);

  // The format values come after the entity's own properties and so replace them.
  return {
    ...entity,
    ...Object.fromEntries(formatValues),
    properties: [...properties.filter((field) => !isKey(field)), ...content],
  };
};
