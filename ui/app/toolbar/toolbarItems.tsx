/*
 * Lists what the toolbar offers, as data: groups of entries that either run one command or open a
 * menu of several. The rank decides what gives way in a narrow window, by the rule in fitItems:
 * "find" with 14 goes first, then "newModel" and "openModel" together with 13, and those with 1 go
 * last. Entries without a rank stay at any width. An icon is either a name or a drawing, and the
 * drawings are imported here as the raw text of their SVG files.
 */
import alignStartVertical from 'lucide-static/icons/align-start-vertical.svg?raw';
import arrowDown from 'lucide-static/icons/arrow-down.svg?raw';
import arrowUp from 'lucide-static/icons/arrow-up.svg?raw';
import circlePlus from 'lucide-static/icons/circle-plus.svg?raw';
import clipboardPaste from 'lucide-static/icons/clipboard-paste.svg?raw';
import copyPlus from 'lucide-static/icons/copy-plus.svg?raw';
import listEnd from 'lucide-static/icons/list-end.svg?raw';
import listStart from 'lucide-static/icons/list-start.svg?raw';
import listTree from 'lucide-static/icons/list-tree.svg?raw';
import moveUpRight from 'lucide-static/icons/move-up-right.svg?raw';
import printer from 'lucide-static/icons/printer.svg?raw';
import scissors from 'lucide-static/icons/scissors.svg?raw';
import squareMousePointer from 'lucide-static/icons/square-dashed-mouse-pointer.svg?raw';
import slidersHorizontal from 'lucide-static/icons/sliders-horizontal.svg?raw';
import type { TextKey } from '../../../config/texts/getText.ts';
import type { CommandId, CommandMenu } from '../../frame/commands/commandId.ts';
import { alignments } from '../../frame/commands/alignments.ts';
import { displayOptions } from '../../frame/commands/displayOptions.ts';
import type { IconName } from '../../look/Icon.tsx';

/**
 * An entry has either a command or a text with a menu, so code can tell the two apart by which of
 * these keys is there. The rank is shared by both kinds. Give commands that belong together the
 * same one, as cut, copy and paste have 10, else one of them would vanish before the others. A new
 * rank also has to be weighed against those in the other groups, since the highest is sought
 * across the whole list.
 */
export type ToolbarItem =
  /** Where entities are nodes, it may have another icon. */
  (
    | { readonly command: CommandId; readonly icon: IconName; readonly graphIcon?: IconName }
    /** Without an icon it shows its text, as long as there is room for that. */
    | {
        /**
         * A key of the texts, not the words themselves. The display options have no rank, so they
         * can't give way, and bring a narrowIcon to take less room instead.
         */
        readonly text: TextKey;
        readonly menu: CommandMenu;
        readonly icon?: IconName;
        readonly narrowIcon?: IconName;
      }
  ) & {
    /** Where there isn't room for all, those of the highest rank go first: people then use their menu entries. */
    readonly rank?: number;
  };

/** The commands that people need all day, in groups. As in the menus, only those that work are shown. */
export const toolbarItems: readonly (readonly ToolbarItem[])[] = [
  [
    { command: 'newModel', icon: 'filePlus2', rank: 13 },
    { command: 'openModel', icon: 'folderOpen', rank: 13 },
    { command: 'saveModel', icon: 'save' },
    { command: 'printDiagram', icon: { drawing: printer }, rank: 6 },
    { command: 'reverseEngineerInstance', icon: 'databaseZap', rank: 5 },
  ],
  [
    { command: 'undo', icon: 'undo2' },
    { command: 'redo', icon: 'redo2' },
  ],
  [
    { command: 'cut', icon: { drawing: scissors }, rank: 10 },
    { command: 'copy', icon: 'copy', rank: 10 },
    { command: 'paste', icon: { drawing: clipboardPaste }, rank: 10 },
    { command: 'duplicate', icon: { drawing: copyPlus }, rank: 9 },
    { command: 'delete', icon: 'trash2', rank: 4 },
    { command: 'selectAll', icon: { drawing: squareMousePointer }, rank: 7 },
    { command: 'find', icon: 'search', rank: 14 },
  ],
  [
    { command: 'addContainer', icon: 'database' },
    { command: 'addEntity', icon: 'table2', graphIcon: { drawing: circlePlus } },
    { command: 'addChildEntity', icon: { drawing: listTree }, rank: 1 },
    { command: 'addView', icon: 'eye' },
    { command: 'addField', icon: 'betweenHorizontalStart' },
    { command: 'insertField', icon: { drawing: listStart }, rank: 11 },
    { command: 'appendField', icon: { drawing: listEnd }, rank: 11 },
    { command: 'addRelationship', icon: 'spline', graphIcon: { drawing: moveUpRight } },
  ],
  [
    { command: 'addAnnotation', icon: 'stickyNote', rank: 2 },
    { command: 'addRectangle', icon: 'squareDashed', rank: 2 },
  ],
  [
    { command: 'moveUp', icon: { drawing: arrowUp }, rank: 8 },
    { command: 'moveDown', icon: { drawing: arrowDown }, rank: 8 },
    { command: 'arrange', icon: 'layoutGrid', rank: 1 },
    {
      text: 'TOOLBAR___ALIGN',
      menu: [...alignments, ['distributeHorizontally', 'distributeVertically']],
      icon: { drawing: alignStartVertical },
      rank: 1,
    },
  ],
  [{ text: 'TOOLBAR___DISPLAY_OPTIONS', menu: displayOptions, narrowIcon: { drawing: slidersHorizontal } }],
  [{ command: 'showOverview', icon: 'info', rank: 12 }],
];
