import type { TextKey } from '../../../config/texts/getText.ts';
import type { IconName } from '../../look/Icon.tsx';
import type { CommandId, CommandMenu } from '../../frame/commands/commandId.ts';
import { displayOptions } from '../../frame/commands/displayOptions.ts';

export type ToolbarItem =
  | {
      readonly command: CommandId;
      readonly icon: IconName;
      /** Where there isn't room for all, its entry in the menu has to do. */
      readonly isExtra?: true;
    }
  | { readonly text: TextKey; readonly menu: CommandMenu };

/** The commands that people need all day, in groups. As in the menus, only those that work are shown. */
export const toolbarItems: readonly (readonly ToolbarItem[])[] = [
  [
    { command: 'undo', icon: 'undo2' },
    { command: 'redo', icon: 'redo2' },
  ],
  [
    { command: 'addContainer', icon: 'database' },
    { command: 'addEntity', icon: 'table2' },
    { command: 'addView', icon: 'eye' },
    { command: 'addField', icon: 'betweenHorizontalStart' },
    { command: 'addRelationship', icon: 'spline' },
  ],
  [
    { command: 'addAnnotation', icon: 'stickyNote', isExtra: true },
    { command: 'addRectangle', icon: 'squareDashed', isExtra: true },
  ],
  [
    { command: 'arrange', icon: 'layoutGrid' },
    { command: 'distributeHorizontally', icon: 'alignHorizontalDistributeCenter', isExtra: true },
    { command: 'distributeVertically', icon: 'alignVerticalDistributeCenter', isExtra: true },
  ],
  [{ text: 'TOOLBAR___DISPLAY_OPTIONS', menu: displayOptions }],
];
