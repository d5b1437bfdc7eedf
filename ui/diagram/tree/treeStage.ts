import type { TreeDrop } from '../../../diagrams/tree/dropPlaces.ts';
import type { TreeHit } from '../../../diagrams/tree/nodeParts.ts';
import type { NodeSelection } from '../../../diagrams/tree/selectNodes.ts';
import type { Tree, TreeNode } from '../../../diagrams/tree/tree.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import type { Marks } from '../stage/gesture.ts';
import type { TreeActions } from './treeActions.ts';

/** Everything that a tree diagram shows. */
export interface TreeProps {
  readonly tree: Tree;
  readonly selection: NodeSelection;
  /** The selection, when it was made outside the tree. It may be of the node that was selected all along. */
  readonly calledFor: SelectedItem | undefined;
  readonly color: string;
  /** Off: dragging moves the view, also when it begins on a node. */
  readonly isPointerMode: boolean;
  /** What assistive tools say of a required field. */
  readonly requiredText: string;
  /** "3 fields" */
  readonly describeFields: (count: number) => string;
  readonly actions: TreeActions;
}

/** What pointer and keys show above the picture. */
export interface TreeMarks extends Pick<Marks, 'focus' | 'dragged'> {
  readonly hover?: TreeHit & { readonly isOffered: boolean };
  /** The nodes that are being dragged away: only their outlines stay. */
  readonly lifted?: readonly TreeNode[];
  readonly drop?: TreeDrop | undefined;
}

/** What pointer and keys need of the diagram. */
export interface TreeStage {
  readonly getProps: () => TreeProps;
  readonly setMarks: (marks: TreeMarks) => void;
  /** Where the keyboard is. */
  readonly getCurrent: () => TreeNode | undefined;
  readonly focus: (node: TreeNode) => void;
  readonly editName: (node: TreeNode) => boolean;
}
