import type { DiagramSource } from '../../diagrams/scene/diagramContent.ts';
import type { Id } from '../../model/ids.ts';
import type { Block } from './outline.ts';
import type { Shelf } from './shelf.ts';

export type DocumentFormat = 'html' | 'pdf' | 'md';

/** As style sheets call it. */
export type DocumentPaper = 'A4' | 'letter';

export interface DocumentationRequest {
  readonly format: DocumentFormat;
  readonly source: DiagramSource;
  readonly selection: DocumentationSelection;
  readonly options: ContentOptions;
  readonly shelf: Shelf;
  /** Schemas, samples and scripts, by the id of their entity, view, edge, container or model. */
  readonly listings?: ReadonlyMap<Id, readonly Listing[]>;
  /** The paper for a PDF, and for a page that somebody prints. When left out, A4. */
  readonly paper?: DocumentPaper | undefined;
  /** An image as a data address. When left out, the application's logo. */
  readonly logo?: string | undefined;
  /** The name of the folder beside a Markdown document that its pictures will be in. */
  readonly pictureFolder?: string;
  /** The path of the model, if it was saved. */
  readonly filePath?: string | undefined;
  readonly printedOn: string;
  readonly log?: (kind: 'info' | 'debug', message: string) => void;
  /** To be awaited before each object: it lets the window draw, and throws after a cancellation. */
  readonly progress?: (name: string, fraction: number) => Promise<void>;
}

export interface DocumentationSelection {
  /** The ids of containers, entities and views. A container is included with any of its objects. */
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
  /** Whether there is an ER diagram for each container. */
  readonly sepContDiag: boolean;
  readonly modelERDiagram: boolean;
  readonly entityDiagrams: boolean;
  /** Which fields get their own tree diagram. If there are too many, none does. */
  readonly attributeTreeView: 'ALL' | 'COMPLEX_TYPE' | 'NONE';
  readonly maxNumberOfAttributeTreeViewAll: number;
  readonly maxNumberOfAttributeTreeViewComplexType: number;
  readonly properties: 'ALL' | 'NOT_EMPTY' | 'NONE';
}

export interface Listing {
  readonly title: string;
  readonly blocks: readonly Block[];
}
