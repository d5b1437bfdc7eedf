/*
 * Reads commands back out of the text of a script. The text is parsed, the body of an arrow
 * function is opened into its statements, and each call that is given a new command yields the
 * command's name and its input as plain values. The remarks come from a pattern over the raw text
 * instead of from the statements.
 */
import type { AnyNode } from 'acorn';
import { isRecord } from '../../model/objects.ts';
import type { Values } from '../drafts/draft.ts';
import { usualUnits } from './describeTable.ts';
import { findCall, getDottedName, parseScript, readValue } from '../writing/readValues.ts';

const commandNames = [
  'CreateTable',
  'UpdateTable',
  'UpdateTimeToLive',
  'PutItem',
  'RegisterScalableTarget',
  'PutScalingPolicy',
] as const;

export interface Command {
  readonly name: (typeof commandNames)[number];
  readonly input: Values;
}

/** The commands in the program that the writer creates, in their order, and the faults in its comments. */
export const readProgram = (script: string, fromBase64: (text: string) => unknown) => {
  const commands = parseScript(script)
    .body.flatMap(unwrap)
    .flatMap((statement): readonly Command[] => {
      // Statements without such a call, or whose call gets something other than a new object
      // first, are passed over without an error.
      const [sent] = findCall(statement)?.arguments ?? [];
      if (sent?.type !== 'NewExpression') return [];

      const written = getDottedName(sent.callee);
      // The dot in front makes the whole last part of the name count: "x.BatchPutItemCommand"
      // doesn't pass for "PutItem".
      const name = commandNames.find((each) => written.endsWith(`.${each}Command`));
      const input =
        sent.arguments[0] && readValue(sent.arguments[0], { 'Buffer.from': fromBase64, [usualUnits]: () => undefined });
      // One command that is unknown or has no readable input stops the whole reading, so the
      // caller never gets a list with gaps.
      if (!name || !isRecord(input)) throw new Error(`The script can’t be read: "${written}" can’t be applied.`);
      return [{ name, input }];
    });
  return { commands, remarks: [...script.matchAll(/^ *\/\/ (The .+ needs .+)$/gm)].map(([, remark = '']) => remark) };
};

/** The statements are in `const main = async () => { … }`. */
const unwrap = (statement: AnyNode): readonly AnyNode[] => {
  // Only the first variable of a declaration is looked at. Statements that aren't such a function
  // stay as they are.
  const value = statement.type === 'VariableDeclaration' ? statement.declarations[0]?.init : undefined;

  return value?.type === 'ArrowFunctionExpression' && value.body.type === 'BlockStatement'
    ? value.body.body
    : [statement];
};
