import type { ContentOptions } from '../../formats/documentation/request.ts';
import { defineOptions } from './options.ts';

/** What the documentation of a model holds. */
export interface DocumentationOptions extends ContentOptions {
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
