import { defineOptions } from './options.ts';

/** What the documentation of a model holds. */
export interface DocumentationOptions {
  readonly includeSymbols: boolean;
  /** An ER diagram for each container. */
  readonly sepContDiag: boolean;
  readonly modelERDiagram: boolean;
  readonly entityDiagrams: boolean;
  /** Which fields get a tree diagram of their own, and how many of them at most. */
  readonly attributeTreeView: 'ALL' | 'COMPLEX_TYPE' | 'NONE';
  readonly maxNumberOfAttributeTreeViewAll: number;
  readonly maxNumberOfAttributeTreeViewComplexType: number;
  readonly properties: 'ALL' | 'NOT_EMPTY' | 'NONE';
  readonly includeJsonSchema: boolean;
  readonly includeJsonData: boolean;
  readonly includeYaml: boolean;
  readonly includeTargetScript: boolean;
  /** The path of an image. Empty for the application's own logo. */
  readonly documentationLogo: string;
  /** In milliseconds. */
  readonly timeLimit: number;
}

export const documentationOptions = defineOptions<DocumentationOptions>('documentation', {
  includeSymbols: true,
  sepContDiag: false,
  modelERDiagram: true,
  entityDiagrams: true,
  attributeTreeView: 'COMPLEX_TYPE',
  maxNumberOfAttributeTreeViewAll: 500,
  maxNumberOfAttributeTreeViewComplexType: 500,
  properties: 'NOT_EMPTY',
  includeJsonSchema: true,
  includeJsonData: true,
  includeYaml: false,
  includeTargetScript: true,
  documentationLogo: '',
  timeLimit: 600_000,
});
