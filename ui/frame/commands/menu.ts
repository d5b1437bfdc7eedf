import type { TextKey } from '../../../config/texts/getText.ts';

/** Groups of entries, each a command or a menu of its own. */
export type Menu<Id extends string = string> = readonly (readonly MenuEntry<Id>[])[];

export type MenuEntry<Id extends string = string> = Id | MenuTitle<Id>;

export interface MenuTitle<Id extends string = string> {
  readonly text: TextKey;
  readonly groups: Menu<Id>;
}
