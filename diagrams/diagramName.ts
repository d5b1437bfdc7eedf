import type { Id } from '../model/ids.ts';

/** Which diagram of a model is meant. */
export interface DiagramName {
  /** Boxes of entities (the usual one), circles of a graph, the tree of one entity's fields, boxes of definitions. */
  readonly kind?: 'erd' | 'graph' | 'tree' | 'definitions' | undefined;
  /** The diagram view, or whose tree it is; nothing for the model's own. */
  readonly diagramId?: Id | undefined;
}

/** Under which a window keeps what it knows of each diagram, also from one session to the next. */
export const getDiagramKey = ({ kind = 'erd', diagramId = '' }: DiagramName): string =>
  kind === 'erd' ? diagramId : `${kind}:${diagramId}`;
