/*
 * Finds the types that a model needs in the dictionary, creates the absent ones if that is
 * allowed, and returns their ids for the import. `findTypes` only reads. `ensureTypes` passes its
 * maps through one creating function after another, and each adds what the next may refer to:
 * relations need the ids of asset types, complex relations those of attributes as well. All of
 * them create through one callback, which also notes what is missing. Without permission, it
 * creates nothing but lets them go on, so that a single failure can name everything.
 */
import type { Attributes } from '../../formats/dataDictionary/assets.ts';
import {
  type AssetKind,
  assetTypes,
  type AttributeType,
  type ComplexRelationKind,
  complexRelationTypes,
  type ComplexRelationType,
  getMappingDomainName,
  isLineage,
  type Leg,
  levelOfKind,
  type RelationKind,
  type RelationType,
  relationTypes,
  stewardship,
} from '../../formats/dataDictionary/operatingModel.ts';
import { listRows, textOf } from '../../model/objects.ts';
import { assign, findTypesInDomain } from './assignments.ts';
import type { DictionaryClient } from './client.ts';
import type { Domain } from './domains.ts';
import { type ComplexTypeIds, getId, resources, type TypeIds } from './resources.ts';

type Row = Readonly<Record<string, unknown>>;

/** The ids of types that exist in every dictionary. People may have renamed them. */
const builtInIds: Partial<Readonly<Record<AssetKind | RelationKind, string>>> = {
  container: '00000000-0000-0000-0001-000400000002',
  entity: '00000000-0000-0000-0000-000000031007',
  attribute: '00000000-0000-0000-0000-000000031008',
  entityToAttribute: '00000000-0000-0000-0000-000000007042',
  containerToEntity: '00000000-0000-0000-0000-000000007043',
};

/** The types as the dictionary has them. */
export interface KnownTypes {
  /**
   * All loaded types by their ids, including those that no model needs. Types that are created
   * later go into the other maps, not here.
   */
  readonly all: Readonly<Record<'assetTypes' | 'attributeTypes' | 'relationTypes' | 'complexRelationTypes', ById>>;
  /**
   * Kinds without a type have no entry, here and in the maps for relations, so `has` tells whether
   * one must be created.
   */
  readonly assets: ReadonlyMap<AssetKind, Row>;
  /** Attributes by their names. */
  readonly attributes: ReadonlyMap<string, Row>;
  readonly relations: ReadonlyMap<RelationKind, Row>;
  readonly complexRelations: ReadonlyMap<ComplexRelationKind, Row>;
}

/** The types, to which new ones are added. */
interface GrowingTypes extends KnownTypes {
  readonly assets: Map<AssetKind, Row>;
  readonly attributes: Map<string, Row>;
  readonly relations: Map<RelationKind, Row>;
  readonly complexRelations: Map<ComplexRelationKind, Row>;
}

type ById = ReadonlyMap<unknown, Row>;

const assetKinds = Object.entries(assetTypes) as [AssetKind, string][];
const relationKinds = Object.entries(relationTypes) as [RelationKind, RelationType][];
const complexRelationKinds = Object.entries(complexRelationTypes) as [ComplexRelationKind, ComplexRelationType][];

/** Without this parameter, the dictionary's own types may be hidden. */
const withBuiltIn = { excludeMeta: false };

/** The types that a model needs, as far as they exist. */
export const findTypes = async (client: DictionaryClient): Promise<GrowingTypes> => {
  const assetRows = await client.loadItems(resources.assetTypes, withBuiltIn);
  const attributeRows = await client.loadItems(resources.attributeTypes);
  const relationRows = await client.loadItems(resources.relationTypes);
  const complexRows = await client.loadItems(resources.complexRelationTypes);
  // The id comes first, since it still fits after a renaming. Types without a built-in id are
  // found by their exact name.
  const assets = findEach(assetKinds, (kind, name) => findBuiltIn(assetRows, kind) ?? findNamed(assetRows, name));
  const attributes = new Map(attributeRows.map((row) => [String(row['name']), row]));
  // This needs the assets from above: a role may occur between several pairs of types, so both
  // ends must fit as well.
  const relations = findEach(relationKinds, (kind, { source, role, target }) => {
    const sourceId = assets.get(source)?.['id'];
    const targetId = assets.get(target)?.['id'];
    return (
      findBuiltIn(relationRows, kind) ??
      relationRows.find(
        (row) => row['role'] === role && getId(row['sourceType']) === sourceId && getId(row['targetType']) === targetId,
      )
    );
  });
  const complexRelations = findEach(complexRelationKinds, (_, { name }) => findNamed(complexRows, name));
  const index = (rows: readonly Row[]): ById => new Map(rows.map((row) => [row['id'], row]));
  const all = {
    assetTypes: index(assetRows),
    attributeTypes: index(attributeRows),
    relationTypes: index(relationRows),
    complexRelationTypes: index(complexRows),
  };
  return { all, assets, attributes, relations, complexRelations };
};

const findEach = <Kind, Type>(
  kinds: readonly (readonly [Kind, Type])[],
  find: (kind: Kind, type: Type) => Row | undefined,
): Map<Kind, Row> =>
  new Map(
    kinds.flatMap(([kind, type]) => {
      // A kind that isn't found is left out instead of being stored as undefined.
      const row = find(kind, type);
      return row ? [[kind, row] as const] : [];
    }),
  );

/**
 * Most kinds have no built-in id. Without the first condition, such a kind would match a row that
 * has no id either.
 */
const findBuiltIn = (rows: readonly Row[], kind: AssetKind | RelationKind): Row | undefined =>
  rows.find(({ id }) => id !== undefined && id === builtInIds[kind]);

const findNamed = (rows: readonly Row[], name: string): Row | undefined => rows.find((row) => row['name'] === name);

/**
 * An empty row would give the text "undefined". `ensureTypes` therefore calls this only after it
 * has failed for missing types.
 */
export const toIds = <Kind extends string>(types: ReadonlyMap<Kind, Row>): Partial<Record<Kind, string>> =>
  Object.fromEntries([...types].map(([kind, { id }]) => [kind, String(id)])) as Partial<Record<Kind, string>>;

export interface WantedTypes {
  readonly attributes: Attributes;
  /** The domain that a model is published to. */
  readonly domain: Domain;
  /**
   * If false, types for lineage are neither demanded nor created.
   */
  readonly withLineage: boolean;
  /**
   * Also lets `assign` change what existing types accept, not just create new ones.
   */
  readonly mayCreate: boolean;
}

interface EnsuredTypes {
  readonly ids: TypeIds;
  /** A sentence for each thing that the dictionary may refuse, with the reason. */
  readonly warnings: readonly string[];
}

/**
 * Creates missing types that a model needs. Without permission, this fails with the code "missingTypes" and their
 * names, since a whole company shares the dictionary.
 */
export const ensureTypes = async (client: DictionaryClient, wanted: WantedTypes): Promise<EnsuredTypes> => {
  const { attributes, domain, withLineage, mayCreate } = wanted;
  const types = await findTypes(client);
  // This is checked before anything is created.
  const inDomain = await findTypesInDomain(client, domain, types.assets.get('entity'));
  // Filled with permission too, where it lists what has been created. The checks below therefore
  // look at `mayCreate` as well.
  const missing: string[] = [];
  const created = new Set<unknown>();
  const creating: Creating = {
    types,
    isWanted: (kind) => withLineage || !isLineage(kind),
    // Without permission, an empty row stands in for the type. It has no id, but that does no
    // harm, as later calls send nothing either. If an asset type and an attribute are both absent,
    // the error names both, along with the relations that need the asset type.
    create: async (resource, name, body) => {
      missing.push(name);
      if (!mayCreate) return {};
      const row = await client.create(resource, body);
      created.add(row['id']);
      return row;
    },
  };

  // The order matters: each step reads ids from the maps that the former ones have filled.
  await createAssetTypes(creating);
  await createAttributeTypes(creating, attributes);
  await createRelationTypes(creating);
  await createComplexRelationTypes(creating);
  // Comes before the check, so that a missing domain for mappings is named along with the types.
  const mapping = await ensureMappingDomain(client, creating, domain);
  if (missing.length > 0 && !mayCreate)
    throw createMissingFailure('The dictionary lacks types that a model needs.', missing);

  // A lineage relation may exist without being wanted. It is dropped here, so its id reaches
  // neither `assign` nor the import records.
  const relations = new Map([...types.relations].filter(([kind]) => creating.isWanted(kind)));
  const { lacking, warnings } = await assign(client, {
    types: { ...types, relations },
    created,
    domain,
    inDomain,
    kinds: assetKinds.flatMap(([kind]) => (creating.isWanted(kind) ? kind : [])),
    // Attributes are defined by level, and kinds of the same level share them.
    getAttributes: (kind) => attributes[levelOfKind[kind]].map(({ name }) => name),
    mayChange: mayCreate,
  });
  // All types exist by now, but some don't accept what the model has. The failure has the same
  // code as above, so a caller can ask for permission in both cases.
  if (lacking.length > 0 && !mayCreate)
    throw createMissingFailure('Types of the dictionary don’t take all that this model has.', lacking);

  // Read from the maps only now, so types that were just created are included.
  const ids: TypeIds = {
    assetNames: Object.fromEntries([...types.assets].map(([kind, { name }]) => [kind, textOf(name)])),
    attributes: new Map([...types.attributes].map(([name, { id }]) => [name, String(id)])),
    relations: toIds(relations),
    complexRelations: Object.fromEntries(
      [...types.complexRelations].map(([kind, row]) => [kind, toComplexTypeIds(kind, row)]),
    ),
    domains: { own: domain.id, mapping },
  };
  return { ids, warnings };
};

/**
 * The reason is on the first line of the message and each name on one of its own. Callers can tell
 * this failure by its code.
 */
const createMissingFailure = (reason: string, names: readonly string[]): Error =>
  Object.assign(new Error([reason, ...names].join('\n')), { code: 'missingTypes' });

/** Whether the dictionary can store where data comes from. */
export const hasStewardship = async (client: DictionaryClient): Promise<boolean> =>
  Boolean(
    findNamed(await client.loadItems(resources.assetTypes, withBuiltIn), stewardship.assetType) &&
    findNamed(await client.loadItems(resources.domainTypes, withBuiltIn), stewardship.domainType),
  );

/**
 * What the creating functions share. They change `types` in place and return nothing.
 */
interface Creating {
  readonly types: GrowingTypes;
  readonly isWanted: (kind: AssetKind | RelationKind | ComplexRelationKind) => boolean;
  /** Creates a type, and returns it as the dictionary has it. */
  readonly create: (resource: string, name: string, body: object) => Promise<Row>;
}

const createAssetTypes = async ({ types: { assets }, isWanted, create }: Creating): Promise<void> => {
  for (const [kind, name] of assetKinds) {
    if (assets.has(kind) || !isWanted(kind)) continue;
    const body = { name, symbolType: 'NONE', displayNameEnabled: true, ratingEnabled: false };
    assets.set(kind, await create(resources.assetTypes, name, body));
  }
};

const createAttributeTypes = async ({ types, create }: Creating, attributes: Attributes): Promise<void> => {
  // The attributes of complex relations are added whether or not lineage is wanted.
  const wanted: readonly AttributeType[] = [
    ...Object.values(attributes).flat(),
    ...complexRelationKinds.map(([, { attribute }]) => ({ name: attribute, kind: 'STRING' as const })),
  ];
  for (const { name, kind, allowedValues } of wanted) {
    // Since new ones are stored at once, a name that occurs at two levels is created once, with
    // the definition that comes first.
    if (types.attributes.has(name)) continue;
    // The dictionary filters rich texts like web pages.
    const body = { name, kind, allowedValues, ...(kind === 'STRING' && { stringType: 'PLAIN_TEXT' }) };
    types.attributes.set(name, await create(resources.attributeTypes, name, body));
  }
};

const createRelationTypes = async ({ types, isWanted, create }: Creating): Promise<void> => {
  for (const [kind, { source, role, target, coRole }] of relationKinds) {
    if (types.relations.has(kind) || !isWanted(kind)) continue;
    const sourceTypeId = getId(types.assets.get(source));
    const targetTypeId = getId(types.assets.get(target));
    // Only for the list of missing types. The request doesn't contain it, as the relation is
    // described by its ends and roles.
    const name = `${assetTypes[source]} ${role} ${assetTypes[target]}`;
    const body = { sourceTypeId, role, targetTypeId, coRole };
    types.relations.set(kind, await create(resources.relationTypes, name, body));
  }
};

const createComplexRelationTypes = async ({ types, isWanted, create }: Creating): Promise<void> => {
  for (const [kind, { name, legs, attribute }] of complexRelationKinds) {
    if (types.complexRelations.has(kind) || !isWanted(kind)) continue;
    // Each leg takes exactly one asset, as both limits are 1.
    const legTypes = Object.values(legs).map(([assetKind, role]) => {
      const assetTypeId = getId(types.assets.get(assetKind));
      // Both members refer to the same type of asset.
      return { assetTypeId, targetTypeId: assetTypeId, role, min: 1, max: 1 };
    });
    // Optional, unlike the legs: a complex relation may go without its attribute.
    const attributeTypes = [{ attributeTypeId: getId(types.attributes.get(attribute)), min: 0, max: 1 }];
    const body = { name, symbolType: 'NONE', attributeTypes, legTypes };
    types.complexRelations.set(kind, await create(resources.complexRelationTypes, name, body));
  }
};

/**
 * The dictionary gives each leg a relation type of its own, and imports refer to legs by these
 * ids. They are matched by role; a role that the dictionary lacks gets an empty id.
 */
const toComplexTypeIds = (kind: ComplexRelationKind, row: Row): ComplexTypeIds => {
  const byRole = new Map(listRows(row['legTypes']).map(({ role, relationTypeId }) => [role, String(relationTypeId)]));
  const legs = Object.entries(complexRelationTypes[kind].legs).map(([leg, [, role]]) => [leg, byRole.get(role) ?? '']);
  return { id: String(row['id']), legs: Object.fromEntries(legs) as Record<Leg, string> };
};

/**
 * Finds or creates the domain for mappings, beside the one that they are about. An existing one is found even if the
 * model has no mappings any more.
 */
const ensureMappingDomain = async (
  client: DictionaryClient,
  { isWanted, create }: Creating,
  { name: about, communityId }: Domain,
): Promise<string | undefined> => {
  const name = getMappingDomainName(about);
  const named = await client.loadItems(resources.domains, { communityId, name, nameMatchMode: 'EXACT' });
  // Name and community are compared again, so the result doesn't depend on how strictly the server
  // filters.
  const known = named.find((row) => row['name'] === name && getId(row['community']) === communityId);
  // If there is none and no mapping is wanted, the result is undefined, and `getDomainOf` falls
  // back to the model's own domain.
  if (known || !isWanted('mapping')) return getId(known);
  const domainTypes = await client.loadItems(resources.domainTypes, withBuiltIn);
  const typeId = getId(findNamed(domainTypes, stewardship.domainType));
  // Without permission, this only notes the name and gives undefined; `ensureTypes` then fails
  // before the id is used.
  return getId(await create(resources.domains, name, { name, communityId, typeId }));
};
