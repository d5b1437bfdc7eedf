import type { Attributes } from '../../formats/dataDictionary/assets.ts';
import {
  assetTypes,
  complexRelationTypes,
  type ComplexRelationType,
  type AttributeType,
  type AssetKind,
  type Leg,
  levelOfKind,
  type RelationKind,
  type RelationType,
  relationTypes,
} from '../../formats/dataDictionary/operatingModel.ts';
import { listRows, recordOrEmpty } from '../../model/objects.ts';
import type { DictionaryClient } from './client.ts';
import { resources, type TypeIds } from './resources.ts';

type Row = Readonly<Record<string, unknown>>;

/**
 * The types that a model needs in the dictionary. Without leave to create those that it lacks, they are named in a
 * failure of the code "missingTypes": the dictionary is shared by a whole company.
 */
export const ensureTypes = async (
  client: DictionaryClient,
  attributes: Attributes,
  mayCreate: boolean,
): Promise<TypeIds> => {
  const missing: string[] = [];
  const take = async (resource: string, known: Row | undefined, name: string, describe: () => object) => {
    if (known) return String(known['id']);
    missing.push(name);
    return mayCreate ? String((await client.create(resource, describe()))['id']) : '';
  };

  const assets = new Map<AssetKind, string>();
  const knownAssets = byName(await client.loadItems(resources.assetTypes));
  for (const [kind, name] of Object.entries(assetTypes))
    assets.set(kind as AssetKind, await take(resources.assetTypes, knownAssets.get(name), name, () => ({ name })));

  const attributeIds = new Map<string, string>();
  const knownAttributes = byName(await client.loadItems(resources.attributeTypes));
  const wanted: readonly AttributeType[] = [
    ...Object.values(attributes).flat(),
    ...Object.values(complexRelationTypes).map(({ attribute }) => ({ name: attribute, kind: 'STRING' as const })),
  ];
  for (const { name, kind, allowedValues } of wanted)
    if (!attributeIds.has(name))
      attributeIds.set(
        name,
        await take(resources.attributeTypes, knownAttributes.get(name), name, () => ({ name, kind, allowedValues })),
      );

  const relations: Partial<Record<RelationKind, string>> = {};
  const knownRelations = await client.loadItems(resources.relationTypes);
  for (const [kind, type] of Object.entries(relationTypes) as [RelationKind, RelationType][]) {
    const [sourceTypeId, targetTypeId] = [assets.get(type.source), assets.get(type.target)];
    const { role, coRole } = type;
    const known = knownRelations.find(
      (each) =>
        each['role'] === role && getId(each, 'source') === sourceTypeId && getId(each, 'target') === targetTypeId,
    );
    const name = `${assetTypes[type.source]} ${role} ${assetTypes[type.target]}`;
    relations[kind] = await take(resources.relationTypes, known, name, () => ({
      sourceTypeId,
      role,
      targetTypeId,
      coRole,
    }));
  }

  const legs: Record<string, Readonly<Record<Leg, string>>> = {};
  const knownComplex = byName(await client.loadItems(resources.complexRelationTypes));
  for (const type of Object.values(complexRelationTypes) as ComplexRelationType[]) {
    const legTypes = Object.values(type.legs).map(([kind, role]) => ({
      assetTypeId: assets.get(kind),
      role,
      min: 1,
      max: 1,
    }));
    let known = knownComplex.get(type.name);
    if (!known) {
      missing.push(type.name);
      const attributeTypes = [{ id: attributeIds.get(type.attribute) }];
      if (mayCreate)
        known = await client.create(resources.complexRelationTypes, { name: type.name, legTypes, attributeTypes });
    }
    const found = listRows(known?.['legTypes']);
    legs[type.name] = Object.fromEntries(
      Object.entries(type.legs).map(([leg, [, role]]) => [
        leg,
        String(found.find((each) => each['role'] === role)?.['id']),
      ]),
    ) as Record<Leg, string>;
  }

  if (missing.length > 0 && !mayCreate)
    throw Object.assign(new Error(`The dictionary lacks types that a model needs.\n${missing.join('\n')}`), {
      code: 'missingTypes',
    });
  // An asset takes only attributes that are assigned to its type.
  if (missing.length > 0)
    for (const [kind, assetTypeId] of assets)
      await client.create(resources.assignments, {
        assetTypeId,
        attributeTypeIds: attributes[levelOfKind[kind]].map(({ name }) => attributeIds.get(name)),
        relationTypeIds: (Object.keys(relationTypes) as RelationKind[])
          .filter((each) => [relationTypes[each].source, relationTypes[each].target].some((end) => end === kind))
          .map((each) => relations[each]),
      });
  return { relations: relations as TypeIds['relations'], legs };
};

const byName = (rows: readonly Row[]): ReadonlyMap<unknown, Row> => new Map(rows.map((row) => [row['name'], row]));

const getId = (relationType: Row, end: 'source' | 'target'): unknown => recordOrEmpty(relationType[`${end}Type`])['id'];
