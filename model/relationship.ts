import type { TreeItem } from './field.ts';
import type { Id, IdPath } from './ids.ts';
import type { RelationshipProperties } from './namedProperties.ts';
import type { PlainRecord } from './plainRecord.ts';
import type { SystemData } from './systemData.ts';

export const relationshipTypes = { foreignKey: 'Foreign Key', foreignMaster: 'Foreign Master' } as const;

export const cardinalities = ['1', 'n', '0..1', '0..n', '1..n'] as const;
export type Cardinality = (typeof cardinalities)[number];

export type RelationshipRecord = PlainRecord<RelationshipRecordMembers>;
export interface RelationshipRecordMembers extends RelationshipProperties {
  readonly id: Id;
  readonly name: string;
  readonly code?: string;
  readonly level?: 'entity' | 'field';
  readonly relationshipType?: string;
  readonly parentCollection?: Id;
  readonly childCollection?: Id;
  /** The fields at an end. Older files hold one path in place of the list: `getFieldPaths` reads both. */
  readonly parentField?: readonly IdPath[] | IdPath;
  readonly childField?: readonly IdPath[] | IdPath;
  readonly parentCardinality?: Cardinality;
  readonly childCardinality?: Cardinality;
  readonly bucketId?: Id;
  readonly description?: string;
  readonly comments?: string;
  readonly isActivated?: boolean;
  readonly biDirectional?: boolean;
  readonly quorvelanStyles?: RelationshipStyles;
  readonly customProperties?: Readonly<Record<string, unknown>>;
  readonly quorvelanMeta?: SystemData;
}

/** How a relationship's line is drawn. A diagram view may hold its own. */
export interface RelationshipStyles {
  readonly id?: Id;
  readonly autoPositioning?: boolean;
  readonly type?: 'Orthogonal' | 'Oblique';
  readonly thickness?: number;
  readonly color?: string;
  readonly sides?: unknown;
  readonly shape?: unknown;
  readonly [property: string]: unknown;
}

/** The properties of an edge of a graph. Has the id of the relationship that holds the edge's ends. */
export interface GraphConnection extends TreeItem {}

/** The fields at an end of a relationship, as a list of id paths. */
export const getFieldPaths = (end: RelationshipRecord['parentField']): readonly IdPath[] => {
  if (!end || end.length === 0) return noPaths;

  return isOnePath(end) ? [end] : end;
};

const noPaths: readonly IdPath[] = [];

const isOnePath = (end: readonly IdPath[] | IdPath): end is IdPath => typeof end[0] === 'string';
