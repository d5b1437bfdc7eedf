import type { AssetRecord, ComplexRelationRecord, Publication } from '../../formats/dataDictionary/assets.ts';
import {
  complexRelationTypes,
  type ComplexRelationType,
  type Leg,
} from '../../formats/dataDictionary/operatingModel.ts';
import type { DictionaryClient } from './client.ts';
import type { AssetFinder } from './knownAssets.ts';
import { loadComplexRelations } from './readExports.ts';
import type { PlacedRelation, TypeIds } from './resources.ts';

/** Relations whose assets all exist. A view may read a table that was never published. */
export const placeRelations = (
  records: readonly ComplexRelationRecord[],
  { find }: AssetFinder,
): readonly PlacedRelation[] =>
  records.flatMap(({ legs, ...record }) => {
    const kinds: ComplexRelationType['legs'] = complexRelationTypes[record.kind].legs;
    const place = (leg: Leg): string => find(legs[leg], kinds[leg][0]) ?? '';
    const placed = { parent: place('parent'), relationship: place('relationship'), child: place('child') };
    return Object.values(placed).every(Boolean) ? [{ ...record, legs: placed }] : [];
  });

interface Joining extends Pick<Publication, 'hasAllSources'> {
  readonly ids: TypeIds;
  readonly assets: readonly AssetRecord[];
  readonly relations: readonly PlacedRelation[];
  /** The ids of assets whose objects were deleted. */
  readonly removedIds: readonly string[];
  readonly finder: AssetFinder;
}

interface Compared {
  /** Relations that the dictionary lacks. */
  readonly missing: readonly PlacedRelation[];
  /**
   * Relations of relationships and mappings that have changed: a key has fewer fields now, or a column has no source.
   */
  readonly surplusIds: readonly string[];
}

/** Compares the relations with those in the dictionary. Existing ones stay, whatever their external id. */
export const compareRelations = async (
  client: DictionaryClient,
  { ids, assets, relations, removedIds, finder, hasAllSources }: Joining,
): Promise<Compared> => {
  const joining = new Set([...removedIds, ...assets.map(finder.findPublished)]);
  const toKey = ({ legs, attribute }: Pick<PlacedRelation, 'legs'> & { readonly attribute?: string | undefined }) =>
    [legs.parent, legs.relationship, legs.child, attribute].join(' ');
  const wanted = new Set(relations.map(toKey));
  const known = new Set<string>();
  const surplusIds: string[] = [];
  const types = Object.entries(ids.complexRelations).map(([kind, { id }]) => [kind, id]);
  for (const relation of await loadComplexRelations(client, Object.fromEntries(types))) {
    if (!joining.has(relation.legs.relationship)) continue;
    const key = toKey(relation);
    // The definitions of all models share one specification.
    const isKept = relation.kind === 'mapping' && (!hasAllSources || finder.isOfOther(relation.legs.child));
    const isGone = !wanted.has(key) && !isKept;
    if (known.has(key) || isGone) surplusIds.push(relation.id);
    known.add(key);
  }
  return { missing: relations.filter((relation) => !known.has(toKey(relation))), surplusIds };
};
