import type { ParserRuleContext } from 'antlr4ng';
import type { DdlCommand } from '../commands/commands.ts';
import { readActions, type Skip } from '../commands/skippedStatements.ts';

/** Facts about a script that the readers of its statements need. */
export interface ScriptSettings {
  /** The schema of objects that are named without one. */
  readonly currentSchema?: string | undefined;
  /** The target of the model that is built. */
  readonly appTarget?: string | undefined;
  readonly skip?: Skip | undefined;
}

/** Reads the actions of an ALTER TABLE. */
export const readActionNodes = <Node extends ParserRuleContext>(
  nodes: readonly Node[],
  read: (node: Node) => readonly DdlCommand[],
  { skip }: ScriptSettings,
): readonly DdlCommand[] => readActions(nodes, { read, getStart: ({ start }) => start?.start ?? 0, skip });

/** Reads a node if it is there. Nothing where the statement has no such node: then another reader is tried. */
export const readNode = <Node>(
  node: Node | null | undefined,
  reader: (node: Node, settings: ScriptSettings) => readonly DdlCommand[],
  settings: ScriptSettings,
): readonly DdlCommand[] | undefined => (node ? reader(node, settings) : undefined);
