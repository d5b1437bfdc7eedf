import type { AssetRecord, ComplexRelationRecord } from '../../formats/dataDictionary/assets.ts';
import {
  complexRelationTypes,
  type ComplexRelationType,
  type Leg,
} from '../../formats/dataDictionary/operatingModel.ts';
import type { DictionaryClient } from './client.ts';
import type { AssetFinder } from './knownAssets.ts';
import { readComplexRelation } from './readExports.ts';
import type { PlacedRelation } from './resources.ts';

/** Those that have an asset at each leg. A view may read a table that was never published. */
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

interface Joined {
  readonly domain: string;
  readonly assets: readonly AssetRecord[];
  readonly relations: readonly PlacedRelation[];
  /** Of the assets whose objects are gone. */
  readonly removedIds: readonly string[];
  readonly finder: AssetFinder;
}

/** What relationships and mappings joined before, and don't any more: a key has fewer fields now, or a column no source. */
export const findSurplus = async (
  client: DictionaryClient,
  { domain, assets, relations, removedIds, finder }: Joined,
): Promise<readonly string[]> => {
  const joining = new Set([...removedIds, ...assets.map(finder.findPublished)]);
  const toKey = ({ parent, relationship, child }: PlacedRelation['legs']): string =>
    [parent, relationship, child].join(' ');
  const wanted = new Set(relations.map(({ legs }) => toKey(legs)));
  return (await client.exportRows('complexRelations', domain)).flatMap((row) => {
    const { legs } = readComplexRelation(row) ?? {};
    return legs && joining.has(legs.relationship) && !wanted.has(toKey(legs)) ? String(row['id']) : [];
  });
};
