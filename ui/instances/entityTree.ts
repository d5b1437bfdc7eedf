/*
 * Translates between what a server has listed and the check tree that shows it. listNodes turns
 * listings into nodes, joinListings merges further pages into the listings, and
 * getChosenContainers goes back from checked ids to containers with their entities, views and
 * versions. The ids tie these together: each is a JSON array of names that starts with the
 * container, so both directions must build it in the same way.
 */
import { getText } from '../../config/texts/getText.ts';
import type { ChosenContainer, ContainerListing, EntityVersion } from '../../formats/databases/service.ts';
import type { CheckNode } from '../frame/checkTree/checkTree.ts';

/** What a server has listed so far. */
export interface Listed {
  readonly containers: readonly ContainerListing[];
  /** The versions by the id of their entity's node. Undefined where entities have no versions. */
  readonly versions?: ReadonlyMap<string, readonly EntityVersion[]> | undefined;
}

/** A name may hold any sign, and a view may be called like an entity. */
const getNodeId = (...names: readonly string[]): string => JSON.stringify(names);

/**
 * For ["shop","entity","a"] this gives the container shop and the entity a; for ["shop"] the
 * entity is undefined. The kind in the middle is skipped, so a view's name comes back as the
 * entity too. The id has to come from getNodeId, as other text makes the parsing throw.
 */
export const readNodeId = (id: string): { readonly container: string; readonly entity: string | undefined } => {
  const [container = '', , entity] = JSON.parse(id) as readonly string[];
  return { container, entity };
};

export const listNodes = ({ containers, versions }: Listed): readonly CheckNode[] =>
  containers.flatMap(
    ({
      dbName,
      dbCollections = [],
      views = [],
      status,
      disabledTooltip,
      loadChildren,
      loadMore,
    }): readonly CheckNode[] => {
      // The marker for a further page is no container and gets no node.
      if (loadMore) return [];

      const toEntity = (name: string): CheckNode => {
        const id = getNodeId(dbName, 'entity', name);
        // The id of a version is wrapped with its entity's names, since the same version id may
        // occur under several entities.
        const children = versions
          ?.get(id)
          ?.map((each) => ({ ...each, id: getNodeId(dbName, 'entity', name, each.id) }));
        // With versions known, the entity gets them as children. Without them it is pending if the
        // listing keeps versions at all, and a plain leaf otherwise.
        return {
          id,
          name,
          kind: 'collection',
          ...(children
            ? { children, isOwnChoice: true, childrenType: 'collectionVersion' }
            : { isPending: versions !== undefined }),
        };
      };
      const children = [
        ...dbCollections.map(toEntity),
        ...views.map((name) => ({ id: getNodeId(dbName, 'view', name), name, kind: 'view' as const })),
      ];
      const node = { id: getNodeId(dbName), name: dbName, kind: 'bucket' as const };

      // This comes before loadChildren: a container with a status is shown disabled with a note,
      // and not as one still to be listed.
      if (status)
        return [{ ...node, disabled: true, note: disabledTooltip ?? getText('DATABASE_SESSION___UNREADABLE') }];
      if (loadChildren) return [{ ...node, isPending: true }];
      // Entities without a named container stand at the top level, with no node above them.
      return dbName === ''
        ? children
        : [{ ...node, childrenType: 'collection', ...(children.length > 0 && { children }) }];
    },
  );

/** Further pages may go on with a container that an earlier one began. */
export const joinListings = (
  known: readonly ContainerListing[],
  added: readonly ContainerListing[],
): readonly ContainerListing[] => {
  // A name that two pages share is kept once, at its first place: a, b and then b, c give a, b, c.
  const join = (parts: readonly ContainerListing[], key: 'dbCollections' | 'views') => [
    ...new Set(parts.flatMap((part) => part[key] ?? [])),
  ];
  // Old markers are dropped here and only those of the added page put back at the end, so a page
  // without one ends the paging. Apart from the name and the two lists, a container's fields are
  // those of its latest part.
  const all = [...known, ...added].filter(({ loadMore }) => !loadMore);

  return [
    ...[...Map.groupBy(all, ({ dbName }) => dbName)].map(([dbName, parts]) => ({
      ...parts.at(-1),
      dbName,
      dbCollections: join(parts, 'dbCollections'),
      views: join(parts, 'views'),
    })),
    ...added.filter(({ loadMore }) => loadMore),
  ];
};

/** @param chosen the ids of what is checked, and of the nodes above that */
export const getChosenContainers = (
  { containers, versions }: Listed,
  chosen: ReadonlySet<string>,
): readonly (ChosenContainer & Pick<ContainerListing, 'loadChildren'>)[] =>
  containers.flatMap(({ dbName: name, dbCollections = [], views: allViews = [], loadChildren }) => {
    const entities = dbCollections.filter((entity) => chosen.has(getNodeId(name, 'entity', entity)));
    const views = allViews.filter((view) => chosen.has(getNodeId(name, 'view', view)));
    // A container that is checked itself stays even with empty lists, as it may be empty or not
    // yet listed. One without a name has no node, so its entities and views alone decide.
    if (!chosen.has(getNodeId(name)) && entities.length + views.length === 0) return [];

    const byEntity = entities.flatMap((entity) => {
      const wanted = versions
        ?.get(getNodeId(name, 'entity', entity))
        ?.filter(({ id }) => chosen.has(getNodeId(name, 'entity', entity, id)));
      // An entity with none of its versions checked gets no entry here, but remains among the
      // entities.
      return wanted?.length ? [[entity, wanted] as const] : [];
    });
    return [
      {
        name,
        entities,
        views,
        ...(loadChildren && { loadChildren }),
        ...(byEntity.length > 0 && { versions: Object.fromEntries(byEntity) }),
      },
    ];
  });
