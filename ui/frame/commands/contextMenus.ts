import type { ItemCategory } from '../../../model/itemKinds.ts';
import { alignments } from './alignments.ts';
import type { Menu } from './menu.ts';

const entity = [
  ['addField', 'addChildEntity', 'addRelationship'],
  ['cut', 'copy', 'paste', 'duplicate', 'delete', 'rename'],
  ['moveUp', 'moveDown'],
  ['openInNewTab', 'addDiagramView', 'addToDiagramView'],
  ['+entity'],
] as const;

const field = [
  ['addField', 'insertField', 'appendField'],
  ['cut', 'copy', 'paste', 'duplicate', 'delete', 'rename'],
  ['moveUp', 'moveDown'],
  ['replaceByDefinition', 'replaceByAttributes', 'goToDefinition', 'showLineageModal', 'convertToDefinition'],
  ['changePartitionKey', 'changeSortKey'],
  ['convertToPatternField', 'convertToRegularField'],
  ['+field'],
] as const;

const drawing = [
  ['bringForward', 'sendBackward'],
  ['cut', 'copy', 'duplicate', 'delete', 'rename'],
] as const;

/** What a click with the other button offers, by the kind of object under the pointer. It is selected by then. */
export const contextMenus = {
  model: [
    ['addContainer', 'addEntity', 'addView', 'addRelationship', 'addDiagramView', 'editDiagramView'],
    ['addAnnotation', 'addRectangle'],
    ['paste', 'selectAll'],
    ['zoomIn', 'zoomOut', 'fitToPane'],
    ['+model'],
  ],
  bucket: [
    ['addEntity', 'addView', 'addAnnotation', 'addRectangle'],
    ['copy', 'paste', 'duplicate', 'delete', 'rename'],
    ['moveUp', 'moveDown', 'sortEntities'],
    ['addToDiagramView'],
    ['+container'],
  ],
  collection: entity,
  nestedCollection: entity,
  view: entity,
  graphConnection: entity,
  relationship: [
    ['delete', 'rename'],
    ['moveUp', 'moveDown'],
  ],
  field,
  referenceRoot: field,
  reference: field,
  patternField: field,
  definitions: [['addField'], ['paste'], ['+definitions']],
  diagramView: [
    ['openInNewTab', 'editDiagramView'],
    ['copy', 'delete', 'rename'],
    ['moveUp', 'moveDown'],
  ],
  decorativeSymbol: drawing,
} as const satisfies Partial<Record<ItemCategory, Menu>>;

/** For objects that are selected together. */
export const menuOfSeveral = [
  [
    {
      text: 'CONTEXT_MENU___ALIGN_COLLECTIONS',
      groups: alignments,
    },
    'distributeHorizontally',
    'distributeVertically',
  ],
  ['cut', 'copy', 'delete'],
  ['openInNewTab', 'addDiagramView', 'addToDiagramView'],
] as const satisfies Menu;

/** What the object browser offers besides: its rows open and close. */
export const treeMenu = [['expandAll', 'collapseAll']] as const satisfies Menu;

/** And a tree diagram: its nodes do. */
export const treeDiagramMenu = [['expandAllNodeDTD', 'collapseAllNodeDTD']] as const satisfies Menu;

/** And a diagram of boxes: their rows do. */
export const boxMenu = [['expandAllCollectionNode', 'collapseAllCollectionNode']] as const satisfies Menu;
