import type { TargetConfigs } from '../../config/target.ts';
import type { Document } from '../../model/document.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { getSourceNotes, withSourceDigests } from '../../model/sourceDigest.ts';
import {
  changeObjects,
  findDerivedObjects,
  getDefinitionsOf,
  getLinks,
  type PolyglotLink,
} from '../../modelling/polyglot/links.ts';
import { deriveReadByBoth } from '../../modelling/polyglot/updating/readByBoth.ts';

/**
 * A branch of a derived model may have read a file that the other one knows through its polyglot model. What both have
 * got from it is derived on both then, as after an update.
 * `withSameUpdates` has done that already, unless it had to leave the versions as they were.
 */
export const deriveRead = (target: TargetConfigs, own: Document, other: Document): Document =>
  own.model.vodaravoDefinitions === other.model.vodaravoDefinitions
    ? own
    : getLinks(other.model).reduce((document, link) => {
        const source = { link, model: asSource(other.model, link), idMap: {} };
        const { model, newIds } = deriveReadByBoth({ target, model: document.model, source });
        return model === document.model ? document : { model, layout: replaceIdsByMap(newIds, document.layout) };
      }, own);

/** What a derived model knows of its polyglot model. */
export const asSource = (model: Model, link: PolyglotLink): Model => {
  const definitions = getDefinitionsOf(model, link);
  const objects = findDerivedObjects(model);
  const notes = definitions.flatMap(({ id }) =>
    (objects.get(id) ?? []).slice(0, 1).map((object) => [id, getSourceNotes(model, object.id)] as const),
  );
  const known = changeObjects(model, (_, kind) =>
    definitions.flatMap((each) => (each.definitionEntityType === kind ? omit(each, ['definitionRefs']) : [])),
  );
  return withSourceDigests(known, Object.fromEntries(notes));
};
