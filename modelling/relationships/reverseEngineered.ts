/*
 * Makes relationship records from what a database holds, in two separate ways. One searches the
 * fields of entities for references between documents and derives both ends from them. The other
 * takes relationships that were already found, sorts their details by what the target configures
 * and decides which container they belong to. Both complete their records with `getRelationship`
 * and take missing names from a name checker made for each call.
 */
import { generateIdForStructureInputs } from '../../config/descriptors/childDefaults.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { omit, pick } from '../../model/objects.ts';
import { type GraphConnection, type RelationshipRecord, relationshipTypes } from '../../model/relationship.ts';
import { createNameChecker } from '../names/uniqueNames.ts';
import { getRelationship, newRelationshipName } from '../items/newRelationships.ts';
import { hasRelationshipLevels } from './rules.ts';

/**
 * Creates relationships from references between documents of a database: `{ $ref, $id, $db }`. The fields are updated
 * from the relationships, as everywhere.
 */
export const relationshipDbRef = (
  target: TargetConfigs,
  entities: readonly Entity[],
): readonly RelationshipRecord[] => {
  // A map keeps the last value of a key, so the reversed order lets the first of several entities
  // with the same name win. `toReversed` leaves the given list as it is.
  const entitiesByName = new Map(entities.toReversed().map((entity) => [entity.collectionName, entity]));
  const makeUnique = createNameChecker({ fieldKeyword: 'name', siblings: [] });

  return entities
    .filter((entity) => entity['dbRef'])
    .flatMap((entity) =>
      findDbRefs(entity.properties, [entity.id]).map(({ path, collectionName }) => {
        // Undefined when no entity has that name. The relationship is still created then, but
        // without a parent end.
        const parent = entitiesByName.get(collectionName);
        const parentField = (parent?.properties ?? [])
          .filter(({ name }) => name === '_id')
          .map((field) => [parent?.id ?? '', field.id]);
        const data = {
          name: makeUnique(newRelationshipName),
          relationshipType: relationshipTypes.foreignKey,
          childCollection: entity.id,
          childField: [path],
          childCardinality: '1..n' as const,
          ...(parent && { parentCollection: parent.id, parentField }),
        };
        return getRelationship({ target, data });
      }),
    );
};

/** Finds the id parts of such references, which hold the value. */
const findDbRefs = (
  fields: readonly Field[] | undefined,
  above: IdPath,
): readonly { readonly path: IdPath; readonly collectionName: string }[] =>
  (fields ?? []).flatMap((field) => {
    const path = [...above, field.id];
    // A field without the mark is only searched for references deeper down, while a marked one is
    // not searched any further.
    if (!field.dbRef) return findDbRefs(field.properties, path);

    const part = (name: string): Field | undefined => field.properties?.find((child) => child.name === name);
    const id = part('$id');
    // A reference without an `$id` part is left out. For `buyer` in `order`, the result is the
    // path ['order', 'buyer', 'id'] and the name "Customer" from the sample of `$ref`.
    return id ? [{ path: [...path, id.id], collectionName: String(part('$ref')?.sample ?? '') }] : [];
  });

/** A relationship as a database or a plugin describes it. */
export interface FoundRelationship extends Partial<RelationshipRecord> {
  readonly bucketName?: string;
  readonly relationshipInfo?: Readonly<Record<string, unknown>>;
  readonly graphConnectionData?: GraphConnection;
}

export interface FoundRelationships {
  readonly relationships: readonly RelationshipRecord[];
  readonly graphConnectionData?: readonly GraphConnection[];
}

export const getRelationshipsFromDB = ({
  target,
  found,
  existing = [],
  bucketsByName,
}: {
  readonly target: TargetConfigs;
  readonly found: readonly FoundRelationship[];
  readonly existing?: readonly RelationshipRecord[];
  readonly bucketsByName: ReadonlyMap<string, Container>;
}): FoundRelationships => {
  const structure = getConfigStructureByItemAndCategory({ target, item: {}, category: 'relationship' });
  // These keywords divide `relationshipInfo`: with `description` among them, { description:
  // 'buys', weight: 3 } puts the description on the record and the weight into `customProperties`.
  const configured = structure.flatMap(({ fieldKeyword }) => fieldKeyword ?? []);
  const hasLevel = hasRelationshipLevels(target);
  const graphConnectionData: GraphConnection[] = [];
  const makeUnique = createNameChecker({ fieldKeyword: 'name', siblings: existing });

  const relationships = found.map((record): RelationshipRecord => {
    const { bucketName = '', relationshipInfo = {}, graphConnectionData: connection, level, ...data } = record;
    const bucketId = bucketsByName.get(bucketName)?.id;
    const customProperties = omit(relationshipInfo, configured);
    // Later spreads win, so what the record says itself replaces the same property from
    // `relationshipInfo`. `bucketId` is held back here, because it depends on the level and is set
    // at the end.
    const relationship = getRelationship({
      target,
      data: {
        name: data.name ?? makeUnique(newRelationshipName),
        ...generateIdForStructureInputs({ item: pick(relationshipInfo, configured), structure }),
        ...omit(data, ['bucketId', 'name', 'properties']),
        ...(hasLevel && level && { level }),
        ...(Object.keys(customProperties).length > 0 && { customProperties }),
      },
    });

    // The connection gets the id of the finished relationship, which ties the two lists together.
    if (connection) graphConnectionData.push({ ...connection, id: relationship.id });
    // Only relationships between whole entities belong to a container.
    const ownBucketId = connection ? bucketId : level === 'entity' ? (data.bucketId ?? bucketId) : undefined;
    // With a connection, only the named bucket counts. On entity level the record's own `bucketId`
    // goes before the named one, and other relationships get none.
    return ownBucketId ? { ...relationship, bucketId: ownBucketId } : relationship;
  });

  return { relationships, ...(graphConnectionData.length > 0 && { graphConnectionData }) };
};
