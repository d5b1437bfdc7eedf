import type { DdlCommand } from '../commands/commands.ts';

/** What the readers of all statements need to know of the script around them. */
export interface ScriptSettings {
  /** The schema of objects that are named without one. */
  readonly currentSchema?: string | undefined;
  /** The target of the model that is built. */
  readonly appTarget?: string | undefined;
}

/** What a reader makes of a node. Nothing where the statement has no such node: then it is for another reader. */
export const readNode = <Node>(
  node: Node | null | undefined,
  reader: (node: Node, settings: ScriptSettings) => readonly DdlCommand[],
  settings: ScriptSettings,
): readonly DdlCommand[] | undefined => (node ? reader(node, settings) : undefined);
