import { mapValues } from '../../common/records.ts';
import { isRecord } from '../../model/objects.ts';
import type { PluginConfigTree } from './pluginTree.ts';

/** Marks the properties of a person's own folder, since other people who open the model may not have them. */
export const markCustom = (tree: PluginConfigTree): PluginConfigTree =>
  tree.properties_pane ? { ...tree, properties_pane: mark(tree.properties_pane) } : tree;

const mark = <Value>(value: Value): Value => {
  if (Array.isArray(value)) return value.map(mark) as Value;
  if (!isRecord(value)) return value;
  const marked = mapValues(value, mark);
  return ('propertyKeyword' in value ? { ...marked, isCustom: true } : marked) as Value;
};
