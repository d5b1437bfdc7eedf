import { getProperty } from '../../model/objects.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { indexFields } from '../fieldIndex.ts';
import { type NamingConvention, readNamingOptions } from '../names/conventions/namingOptions.ts';
import { getDefinitionsOf, getObjects, objectKinds, type PolyglotLink } from './links.ts';
import type { Source } from './source.ts';

// The items of a derived model are named by the options of the person who derived it. An update by somebody with other
// options must not rename what the source hasn't renamed.

/** Everything that the model has taken from a polyglot one, as it was then. */
export const indexFormerNames = (model: Model, link: PolyglotLink): ReadonlyMap<Id, TreeItem> =>
  indexItems(getDefinitionsOf(model, link));

/** The naming options for the items of a source, given the options of the person who reads it now. */
export const getNaming = (
  { link, model }: Source,
  former: ReadonlyMap<Id, TreeItem>,
  options: NamingConvention,
): NamingConvention => {
  const known = link.naming ?? (former.size > 0 ? { nameCoupling: findCoupling(model, former) } : {});
  return { ...readNamingOptions({ ...options, ...known }), vocabulary: options.vocabulary };
};

/**
 * Finds the naming options for a link of an earlier version of the application, which didn't store them: where options
 * have named an item, the source has another name.
 */
const findCoupling = (source: Model, former: ReadonlyMap<Id, TreeItem>): NamingConvention['nameCoupling'] => {
  for (const [id, item] of indexItems(objectKinds.flatMap((kind) => getObjects(source, kind)))) {
    const known = former.get(id);
    const follower = known?.quorvelanMeta?.namingConvention;
    if (!known || !follower) continue;
    if (
      item.quorvelanMeta?.namingConvention !== follower ||
      getProperty(item, follower) !== getProperty(known, follower)
    ) {
      return follower === 'code' ? 'businessToTechnical' : 'technicalToBusiness';
    }
  }
  return 'no';
};

const indexItems = (objects: readonly TreeItem[]): ReadonlyMap<Id, TreeItem> =>
  new Map<Id, TreeItem>(
    objects.flatMap((object) => [
      [object.id, object] as const,
      ...[...indexFields(object)].map(([id, { field }]) => [id, field] as const),
    ]),
  );
