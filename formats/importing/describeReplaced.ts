/*
 * Turns edits, which hold a person's earlier values, into sentences about those that the merged
 * object no longer has. For each edit it finds the field or list row in the merged object,
 * compares the value there with the earlier one, and prints both with the label from the
 * properties pane. Types take a path of their own, since several keywords make up one type. The
 * same printing of types serves the notices that a field keeps its type, which are pushed onto the
 * warnings of the joining.
 */
import { isEqual } from '../../common/records.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { TreeItem } from '../../model/field.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isRecord, isTextList, listOrEmpty, listRows, omit } from '../../model/objects.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { findFieldById, getItemById } from '../../modelling/fieldIndex.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import type { Joining } from './joining.ts';
import type { Edit, Sides } from './keepValues.ts';
import { describeType } from './statements.ts';

/**
 * The ids in the edits are looked up in the merged object, and an edit whose field isn't there is
 * passed over without a sentence. The category is that of the merged object itself; anything below
 * it is treated as a field.
 */
export interface Replaced {
  readonly edits: readonly Edit[];
  readonly merged: TreeItem;
  readonly category: ItemCategory;
}

/** People's values that aren't in the merged object any more: "orders.note, Description: “old” was replaced by “new”." */
export const describeReplaced = (
  { target, model }: ModelOfTarget,
  { edits, merged, category }: Replaced,
): readonly string[] =>
  edits.flatMap((edit) => {
    const { names, itemId, list, rowId, keyword, before } = edit;
    const item = itemId === merged.id ? merged : findFieldById(merged, itemId);
    if (!item) return [];
    const holder = list ? listRows(getProperty(item, list)).find(({ id }) => id === rowId) : item;

    // Within a row of a list, "type" is a property like others and is compared as it stands. For a
    // field or object, the earlier value must have the form that describeType returns, or the two
    // would never be equal.
    const isType = keyword === 'type' && !list;
    const after = isType ? describeType(target, item) : getProperty(holder, keyword);
    if (isEqual(before, after)) return [];
    const level = item === merged ? category : 'field';
    const descriptors = getConfigStructureByItemAndCategory({ target, item, category: level });
    const property = isType ? getTargetText(target, 'PROPERTIES_PANE___TYPE') : getLabel(descriptors, edit);
    const print = (value: unknown): string => (isType ? printType(value) : printValue(value, { merged, model }));
    const [old, current] = [before, after].map(print);
    // The two may only differ in what nobody sees.
    if (old === current) return [];
    // Empty names are left out, so "orders", "" and "note" give "orders.note" without a double
    // dot.
    const texts = { name: names.filter(Boolean).join('.'), property, before: old ?? '', after: current ?? '' };
    return getTargetText(target, 'IMPORT___REPLACED', texts);
  });

/**
 * For a value in a list, the descriptor of the list is found first and the keyword is then sought
 * in its structure. Where either has no descriptor, the bare keyword is the label.
 */
const getLabel = (descriptors: readonly PropertyDescriptor[], { list, keyword }: Edit): string => {
  const find = (some: readonly PropertyDescriptor[] = [], wanted: string): PropertyDescriptor | undefined =>
    some.find(({ fieldKeyword }) => fieldKeyword === wanted);
  return find(list ? find(descriptors, list)?.structure : descriptors, keyword)?.fieldName ?? keyword;
};

/** The keys of an index name their fields by id or path: "customer ascending, placed descending". */
const printValue = (value: unknown, within?: { readonly merged: TreeItem; readonly model: Model }): string => {
  // Members of a list are printed one by one. One that is the id of a field of the merged object
  // comes out as the name of that field, other plain values as text, and null or undefined as an
  // empty text.
  if (Array.isArray(value)) return value.map((each) => printValue(each, within)).join(', ');
  if (!isRecord(value))
    return getName((within && findFieldById(within.merged, String(value))) ?? { name: String(value ?? '') });
  // A path of ids that lead to "customer" and "id", with a type of "ascending", gives "customer.id
  // ascending". The name is dropped once the path has led to fields, which are then named by the
  // path. If no id is found, the name is kept and the path isn't printed.
  const { path, ...details } = omit<Record<string, unknown>>(value, ['id']);
  const fields = within && isTextList(path) ? path.flatMap((id) => getItemById(within.model, id) ?? []) : [];
  const members = Object.values(fields.length > 0 ? omit(details, ['name']) : details);
  return [fields.map(getName).join('.'), ...members.map((each) => printValue(each, within))].filter(Boolean).join(' ');
};

/** "varchar(20)", "json(array)" */
export const printType = (value: unknown): string => {
  if (!isRecord(value)) return printValue(value);
  // The most specific name wins: mode, then childType, then type. With type "string", mode
  // "varchar" and length 20 the name is "varchar", and the length is left among the details, which
  // gives "varchar(20)".
  const { type, childType = type, mode = childType, multipleTypes, ...details } = value;
  // Several types are each printed in full and joined, as in "string | numeric". An empty list
  // gives an empty text, so the single name is used.
  const name = listOrEmpty(multipleTypes).map(printType).join(' | ') || String(mode);
  // A flag that is true would only add the word "true" between the brackets, without saying what
  // it is about.
  const texts = Object.values(details).filter((each) => each !== true);
  return texts.length > 0 ? `${name}(${texts.join(',')})` : name;
};

/** Says that a field keeps its type, although a source has another one. */
export const tellType = (
  { joining }: { readonly joining: Pick<Joining, 'target' | 'warnings'> },
  { own, read }: Sides<TreeItem, TreeItem>,
  text: 'IMPORT___KEPT_TYPE' | 'IMPORT___DECIDED_TYPE' | 'IMPORT___OWN_TYPE',
  names: readonly string[],
): void => {
  const [type, found] = [own, read].map((field) => printType(describeType(joining.target, field)));
  joining.warnings.push(
    getTargetText(joining.target, text, {
      name: names.join('.'),
      type: type ?? '',
      found: found ?? '',
    }),
  );
};
