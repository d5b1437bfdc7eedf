import { checkFeature } from '../../config/features/features.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Field } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { recordOrEmpty, textOf } from '../../model/objects.ts';
import { findCall, getDottedName, parseScript } from '../writing/readValues.ts';
import { getOwner, type Node } from './assetTree.ts';
import type { Reading } from './ownValues.ts';

interface ViewSource {
  readonly viewOn: Id;
  readonly pipeline?: string;
}

/** The source of a view: from its script, if the target supports that, or else from its columns. */
export const readViewSource = (
  reading: Reading,
  node: Node,
  properties: readonly Field[],
  warn: (message: string) => void,
): ViewSource => {
  const script = textOf(node.values['viewScript']);
  return script && checkFeature(reading.request.target, 'enableReFromViewPipeline')
    ? readPipeline(reading, node, script, warn)
    : { viewOn: findOnlySource(reading, node, properties) };
};

/** The entity that the view names, or the only one whose columns it has. */
const findOnlySource = ({ tree }: Reading, { values }: Node, properties: readonly Field[]): Id => {
  const { viewOn } = recordOrEmpty(values['otherProperties']);
  const shown = properties.flatMap(({ refType, refIdPath = [] }) =>
    refType === 'collectionReference' ? refIdPath[0] : [],
  );
  const sources = textOf(viewOn) ? [textOf(viewOn)] : [...new Set(shown)];
  const [source = ''] = sources;
  return sources.length === 1 && tree.findNode(source)?.kind === 'entity' ? source : '';
};

/** Reads `db.createView("open", "orders", [{ $match: { … } }])`. */
const readPipeline = ({ tree }: Reading, node: Node, script: string, warn: (message: string) => void): ViewSource => {
  try {
    const calls = parseScript(script).body.flatMap((statement) => findCall(statement) ?? []);
    const call = calls.find(({ callee }) => getDottedName(callee).endsWith('.createView'));
    const [, source, stages] = call?.arguments ?? [];
    const name = source?.type === 'Literal' ? source.value : undefined;
    const entity = tree.listKind('entity').find((each) => each.name === name && each.whole === node.whole);
    if (entity && stages?.type === 'ArrayExpression')
      return { viewOn: entity.id, pipeline: script.slice(stages.start, stages.end) };
  } catch {
    // The warning follows below.
  }
  warn(getText('DATA_DICTIONARY___INVALID_PIPELINE', { view: node.name }));
  return { viewOn: '', pipeline: '' };
};

/** The field of an entity that a view's column shows, if somebody has mapped it in the dictionary. */
export const findShownField = ({ tree }: Pick<Reading, 'tree'>, node: Node): Node | undefined => {
  const source = getOwner(node).kind === 'view' ? tree.findSource(node) : undefined;
  return source && getOwner(source).kind === 'entity' ? source : undefined;
};
