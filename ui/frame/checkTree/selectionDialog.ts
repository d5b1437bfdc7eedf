import { defineDialog } from '../dialogs/dialogs.ts';
import { createCheckTree, getChosenEntities, type CheckNode, type CheckTreeOptions } from './checkTree.ts';

export interface SelectionRequest extends CheckTreeOptions {
  readonly title: string;
  /** Stands above the tree. */
  readonly message?: string | undefined;
  /** What the main button does. */
  readonly action: string;
  readonly nodes: readonly CheckNode[];
  /** Choosing nothing is an answer, too. */
  readonly mayBeEmpty?: boolean;
  readonly width?: number;
}

/** A tree of checkboxes and nothing else. It answers with the ids of what is checked, and of the headings above that. */
export const selectionDialog = defineDialog<SelectionRequest, ReadonlySet<string>>('selectionDialog', {
  answerUnattended: (request) => getChosenEntities(createCheckTree(request.nodes, request)),
});
