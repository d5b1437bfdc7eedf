import { isEqual } from '../../common/records.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import { getProperty, isBlank, withChanges } from '../../model/objects.ts';
import type { Digest } from '../../model/sourceDigest.ts';
import { listTeamKeywords } from '../../modelling/convert/fieldType.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { findPartners } from './findPartners.ts';
import type { Joining } from './joining.ts';
import type { Edit } from './keepValues.ts';
import { getTypeKeywords, isSilent, isStated, joinPlace, listPlaces } from './statements.ts';

/** A field of the model that had its content itself, and refers to a definition in the source now. */
export interface Referring {
  readonly item: TreeItem;
  /** Its name and those of what is around it. */
  readonly names: readonly string[];
}

interface Defined {
  readonly joining: Joining;
  readonly digest: Digest;
  /** By the id of the definition. */
  readonly defined: ReadonlyMap<Id, readonly Referring[]>;
  readonly edits: Edit[];
}

/**
 * The read item with what people have written below such fields in its definitions, wherever these say nothing, or what
 * the source has said of the fields before. What finds no place there is added to the edits.
 */
export const describeDefinitions = <Item extends TreeItem>(
  { own, read }: { readonly own: TreeItem; readonly read: Item },
  { joining, digest, defined, edits }: Defined,
): Item => {
  const { definitions } = read;
  if (defined.size === 0 || !definitions?.properties) return read;

  const places = listPlaces(own);
  /** @param partner the model's definition, if it has one */
  const describeBelow = <Field extends TreeItem>(
    item: Field,
    { item: known, names }: Referring,
    partner: TreeItem | undefined,
  ): Field => {
    const sources = findPartners(known.properties, item.properties, joining);
    const partners = findPartners(partner?.properties, item.properties, joining);
    const properties = mapList(item.properties ?? [], (field) => {
      const source = sources.get(field.id);
      if (!source) return field;
      const defined = partners.get(field.id);
      const referring = { item: source, names: [...names, getName(source)] };
      const isRepeated = (keyword: string, value: unknown): boolean =>
        digest.hasSaid({ place: joinPlace(places.get(source.id) ?? '', keyword), value });
      const notes = new Set([...words, ...listTeamKeywords(joining.target, source)]);
      const ofType = new Set(getTypeKeywords(joining.target, source));
      const taken = Object.entries(source).flatMap(([keyword, before]: readonly [string, unknown]) => {
        const now = getProperty(field, keyword);
        if (isSilent(keyword, before) || ofType.has(keyword) || isEqual(before, now)) return [];
        const isFree = isBlank(getProperty(defined, keyword)) && (isBlank(now) || isRepeated(keyword, now));
        if (notes.has(keyword) && isFree) return [[keyword, before]];
        if (isStated(keyword, source) && !isRepeated(keyword, before))
          edits.push({ names: referring.names, itemId: defined?.id ?? field.id, keyword, before });
        return [];
      });
      return describeBelow(withChanges<TreeItem>(field, Object.fromEntries(taken)) as typeof field, referring, defined);
    });
    return withChanges<TreeItem>(item, item.properties && { properties }) as Field;
  };
  const partners = findPartners(own.definitions?.properties, definitions.properties, joining);
  const properties = mapList(definitions.properties, (definition) =>
    (defined.get(definition.id) ?? []).reduce(
      (described, referring) => describeBelow(described, referring, partners.get(definition.id)),
      definition,
    ),
  );
  return withChanges<TreeItem>(read, { definitions: withChanges(definitions, { properties }) }) as Item;
};

const words = ['description', 'comments', 'sample', 'lineageDescription', 'lineageTransformation'];
