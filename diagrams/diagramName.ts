import type { Id } from '../model/ids.ts';

/** Identifies a diagram of a model. */
export interface DiagramName {
  /**
   * The kind of diagram: boxes of entities (the default), a graph, the tree of an entity's fields, or boxes of
   * definitions.
   */
  readonly kind?: 'erd' | 'graph' | 'tree' | 'definitions' | undefined;
  /** The id of the diagram view, or that of the tree's entity. Undefined for the model's own diagram. */
  readonly diagramId?: Id | undefined;
}

/** Returns the key with which a window stores the state of a diagram, also for the next session. */
export const getDiagramKey = ({ kind = 'erd', diagramId = '' }: DiagramName): string =>
  kind === 'erd' ? diagramId : `${kind}:${diagramId}`;
