import type { DdlCommand } from '../commands/commands.ts';

/** Facts about a script that the readers of its statements need. */
export interface ScriptSettings {
  /** The schema of objects that are named without one. */
  readonly currentSchema?: string | undefined;
  /** The target of the model that is built. */
  readonly appTarget?: string | undefined;
}

/** Reads a node if it is there. Nothing where the statement has no such node: then another reader is tried. */
export const readNode = <Node>(
  node: Node | null | undefined,
  reader: (node: Node, settings: ScriptSettings) => readonly DdlCommand[],
  settings: ScriptSettings,
): readonly DdlCommand[] | undefined => (node ? reader(node, settings) : undefined);
