import type { Container } from './container.ts';
import type { DecorativeSymbolRecord } from './decorativeSymbol.ts';
import type { DiagramView } from './diagramView.ts';
import type { Entity } from './entity.ts';
import type { Definitions } from './field.ts';
import type { Id } from './ids.ts';
import type { GraphConnection, RelationshipRecord } from './relationship.ts';
import type { ModelProperties } from './namedProperties.ts';
import type { PlainRecord } from './plainRecord.ts';
import type { SystemData } from './systemData.ts';
import type { View } from './view.ts';

/** The current name of each item of a model, by id. */
export type IdToNameHashTable = Readonly<Record<Id, string>>;

/**
 * A data model: one document of plain records. Nothing changes a record in place; an edit makes new ones along the
 * path that it touches. A list that is missing means the same as an empty one.
 */
export type Model = PlainRecord<ModelMembers>;
export interface ModelMembers extends ModelProperties {
  readonly id: Id;
  /** The key of its target: "JSON", "MONGODB", … */
  readonly appTarget: string;
  readonly modelName: string;
  readonly code?: string;
  readonly description?: string;
  readonly dbVendor?: string;
  readonly dbVersion?: string;
  readonly pluginInformation?: PluginInformation;
  readonly isCreatedByPlugin?: boolean;

  readonly buckets?: readonly Container[];
  readonly collections?: readonly Entity[];
  readonly views?: readonly View[];
  readonly relationships?: readonly RelationshipRecord[];
  readonly graphConnections?: readonly GraphConnection[];
  readonly diagramViews?: readonly DiagramView[];
  readonly decorativeSymbols?: readonly DecorativeSymbolRecord[];

  readonly definitions?: Definitions;
  readonly externalDefinitions?: Definitions;
  /** Definitions of the polyglot models that this model derives from, and the files of those models. */
  readonly vodaravoDefinitions?: Definitions;
  readonly vodaravoModelPaths?: readonly PolyglotModelPath[];

  readonly sources?: readonly unknown[];
  readonly isLineageEnabled?: boolean;
  /** The layout of its diagrams. */
  readonly settings?: Readonly<Record<string, unknown>>;
  readonly idToNameHashTable?: IdToNameHashTable;
  /** True on the result of a comparison. */
  readonly compMode?: boolean;

  /** There are changes that no file holds. */
  readonly modelChanged?: boolean;
  /** The present changes are in a backup. */
  readonly modelAutoSaved?: boolean;
  readonly modelSourceMeta?: unknown;

  readonly quorvelanMeta?: SystemData;
}

export interface PluginInformation {
  readonly pluginVersion?: string;
  readonly pluginEngineVersion?: string;
}

export interface PolyglotModelPath {
  readonly id?: Id;
  readonly vodaravoModelName?: string;
  /** The `link` of the definitions that came from there. */
  readonly vodaravoModelPath?: string;
  /** Its documents and arrays become entities here. */
  readonly normalization?: boolean;
  /** The naming options that the model derived from it with: updates don't go by whoever runs them. */
  readonly naming?: Readonly<Record<string, unknown>>;
  /** Its objects that this model does without: an update doesn't bring them unasked. */
  readonly leftOutIds?: readonly Id[];
  /** Its objects that a person has left as they are, or out, when shown an update. They stay so until one decides anew. */
  readonly keptIds?: readonly Id[];
  /** Objects that it has lost, and that stay here as they are until it has them again. */
  readonly lostIds?: readonly Id[];
  /** Its containers whose content stands in one that this model had already. */
  readonly joinedContainers?: readonly JoinedContainer[];
  readonly [property: string]: unknown;
}

export interface JoinedContainer {
  /** Of the polyglot definition. */
  readonly id: Id;
  readonly bucketId: Id;
}
