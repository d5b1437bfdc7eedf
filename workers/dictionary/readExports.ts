/*
 * Gathers the assets of a domain and their relations, in three steps that are reported as they
 * begin. The types are found first, since their ids tell the kinds of assets apart and select the
 * relations to load. The request for complex relations isn't narrowed to a domain:
 * `loadComplexRelations` reads them all, and `readExports` keeps those that touch its assets.
 */
import type { FoundComplexRelation, FoundDomain } from '../../formats/dataDictionary/assets.ts';
import {
  type AssetKind,
  assetTypes,
  type ComplexRelationKind,
  complexRelationTypes,
  type Leg,
} from '../../formats/dataDictionary/operatingModel.ts';
import { listRows, recordOrEmpty, textOf, textOrEmpty } from '../../model/objects.ts';
import type { DictionaryClient } from './client.ts';
import { getId, resources } from './resources.ts';
import { findTypes, toIds } from './types.ts';
import { readAttributes, readRelations, readType, viewAssets, viewRelations } from './views.ts';

/** Loads everything that a model can be created from. */
export const readExports = async (
  client: DictionaryClient,
  domain: string,
  onStep: (step: 'assets' | 'relations' | 'complexRelations') => void,
): Promise<FoundDomain> => {
  onStep('assets');
  const types = await findTypes(client);
  // Turned round to find a kind by the id of its type, so that a renamed type still gets its
  // standard name. Assets of other types keep the name from the dictionary.
  const kinds = new Map<unknown, AssetKind>([...types.assets].map(([kind, { id }]) => [id, kind]));
  const assets = (await client.exportAssets(viewAssets(domain))).map((row) => {
    const id = String(row['id']);
    const type = readType(row);
    const kind = kinds.get(type.id);
    return {
      id,
      name: textOrEmpty(row['fullName']),
      displayName: textOf(row['displayName']),
      type: kind ? assetTypes[kind] : type.name,
      attributes: readAttributes(row),
      url: client.getAssetUrl(id),
    };
  });
  // An empty domain ends here: the later steps are neither reported nor loaded.
  if (assets.length === 0) return { assets, relations: [], complexRelations: [] };

  onStep('relations');
  const ids = toIds(types.relations);
  const relations =
    types.relations.size > 0 ? readRelations(await client.exportAssets(viewRelations(domain, ids)), ids) : [];
  onStep('complexRelations');
  // One end inside is enough. A relation between an asset of this domain and one of another is
  // kept, with the ids of both.
  const inside = new Set(assets.map(({ id }) => id));
  const complexRelations = (await loadComplexRelations(client, toIds(types.complexRelations))).filter(({ legs }) =>
    Object.values(legs).some((id) => inside.has(id)),
  );
  return { assets, relations, complexRelations };
};

export interface KnownComplexRelation extends FoundComplexRelation {
  readonly id: string;
}

/** Loads the complex relations of all domains. */
export const loadComplexRelations = async (
  client: DictionaryClient,
  typeIds: Readonly<Partial<Record<ComplexRelationKind, string>>>,
): Promise<readonly KnownComplexRelation[]> => {
  const found: KnownComplexRelation[] = [];
  for (const [kind, typeId] of Object.entries(typeIds) as [ComplexRelationKind, string][]) {
    const { attribute, legs } = complexRelationTypes[kind];
    for (const row of await client.loadItems(resources.complexRelations, { typeId })) {
      // Legs are matched by role, not by position. One that isn't found gets an empty id instead
      // of being dropped, so each leg has an entry.
      const byRole = new Map(listRows(row['legs']).map((leg) => [leg['role'], getId(leg['assetReference'])]));
      const ends = Object.entries(legs).map(([leg, [, role]]) => [leg, byRole.get(role) ?? '']);
      const value = listRows(row['attributes']).find(({ type }) => recordOrEmpty(type)['name'] === attribute)?.[
        'value'
      ];
      found.push({
        id: String(row['id']),
        kind,
        legs: Object.fromEntries(ends) as Record<Leg, string>,
        attribute: value === undefined ? undefined : String(value),
      });
    }
  }
  return found;
};
