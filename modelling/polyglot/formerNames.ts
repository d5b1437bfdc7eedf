import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model, VodaravoModelPath } from '../../model/model.ts';
import { indexFields } from '../fieldIndex.ts';
import { getDefinitionsOf, getObjects, objectKinds, type PolyglotLink } from './links.ts';
import type { Source } from './source.ts';

// Whoever derives a model from a polyglot one has its items named by their own options. Whoever updates it may have
// others, and must not rename what the source hasn't renamed.

/** All that the model has from a polyglot one, as it was when it was taken. */
export const indexFormerNames = (model: Model, link: PolyglotLink): ReadonlyMap<Id, TreeItem> =>
  indexItems(getDefinitionsOf(model, link));

/** Nothing for a source that the model takes from for the first time. */
export const getNameCoupling = (
  { link, model }: Source,
  former: ReadonlyMap<Id, TreeItem>,
): VodaravoModelPath['nameCoupling'] => {
  if (link.nameCoupling || former.size === 0) return link.nameCoupling;

  // The link is of an earlier version of the application. Where options have named an item, the source has it otherwise.
  for (const [id, item] of indexItems(objectKinds.flatMap((kind) => getObjects(model, kind)))) {
    const known = former.get(id);
    const follower = known?.quorvelanMeta?.namingConvention;
    if (!known || !follower) continue;
    if (item.quorvelanMeta?.namingConvention !== follower || item[follower] !== known[follower]) {
      return follower === 'code' ? 'businessToTechnical' : 'technicalToBusiness';
    }
  }
  return 'no';
};

const indexItems = (objects: readonly TreeItem[]): ReadonlyMap<Id, TreeItem> =>
  new Map(
    objects.flatMap((object) => [
      [object.id, object] as const,
      ...[...indexFields(object)].map(([id, { field }]) => [id, field] as const),
    ]),
  );
