import type { DiagramSource } from '../../diagrams/scene/diagramContent.ts';
import type { Id } from '../../model/ids.ts';
import type { Block } from './outline.ts';
import type { Shelf } from './shelf.ts';

export type DocumentFormat = 'html' | 'pdf' | 'md';

export interface DocumentationRequest {
  readonly format: DocumentFormat;
  readonly source: DiagramSource;
  readonly selection: DocumentationSelection;
  readonly options: ContentOptions;
  readonly shelf: Shelf;
  /** Schemas, samples and scripts, by the id of the entity, view, edge, container or model that they are of. */
  readonly listings?: ReadonlyMap<Id, readonly Listing[]>;
  /** An image as a data address. Without it, the application's own. */
  readonly logo?: string | undefined;
  /** Of the model, once it is saved. */
  readonly filePath?: string | undefined;
  readonly printedOn: string;
  readonly log?: (kind: 'info' | 'debug', message: string) => void;
  /** Awaited before each object: it lets the window draw, and throws after a cancel. */
  readonly progress?: (name: string, fraction: number) => Promise<void>;
}

export interface DocumentationSelection {
  /** Containers, entities and views. A container comes along with whatever is chosen in it. */
  readonly objects: ReadonlySet<Id>;
  readonly erDiagramViews: ReadonlySet<Id>;
  readonly graphDiagramViews: ReadonlySet<Id>;
  readonly modelDiagram: boolean;
  readonly modelGraphDiagram: boolean;
  readonly relationships: boolean;
  readonly graphRelationships: boolean;
}

export interface ContentOptions {
  readonly includeSymbols: boolean;
  /** An ER diagram for each container. */
  readonly sepContDiag: boolean;
  readonly modelERDiagram: boolean;
  readonly entityDiagrams: boolean;
  /** Which fields get a tree diagram of their own. Where they are more than the most, none does. */
  readonly attributeTreeView: 'ALL' | 'COMPLEX_TYPE' | 'NONE';
  readonly maxNumberOfAttributeTreeViewAll: number;
  readonly maxNumberOfAttributeTreeViewComplexType: number;
  readonly properties: 'ALL' | 'NOT_EMPTY' | 'NONE';
}

export interface Listing {
  readonly title: string;
  readonly blocks: readonly Block[];
}
