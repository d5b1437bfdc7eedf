/*
 * Turns a node into groups of menu items. Nothing is changed while they are built: an item carries
 * the action that is run once it is chosen. Nodes whose type cannot be changed in their place are
 * ruled out first. A field then gets the details of its present type, followed by the types it may
 * take; a collection gets its two shapes and the names on offer. Empty groups are dropped, so an
 * empty menu means that there is nothing to choose.
 */
import { getProperty } from '../../../model/objects.ts';
import type { PropertyDescriptor } from '../../../config/descriptors/propertyDescriptor.ts';
import { filterConfig } from '../../../config/descriptors/filterConfig.ts';
import { getEntityLevel, getPropertiesOfType } from '../../../config/levels/levelConfigs.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { findText, type TextKey } from '../../../config/texts/getText.ts';
import type { TreeNode } from '../../../diagrams/tree/tree.ts';
import { getDependencyContext } from '../../../modelling/dependencyContext.ts';
import { typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { getTypeList } from '../../../modelling/fieldTypes/typeMenu.ts';
import { getOfferedNames } from '../../../modelling/names/ownNames.ts';
import { isInView } from '../../editing/fields/addFieldsToView.ts';
import { isOnlyShown } from '../../frame/readOnlyMode.ts';
import type { ShownItem, ShownMenu } from '../../frame/commands/commands.ts';
import { chooseType } from '../../properties/chooseType.ts';
import { changeProperty } from '../../properties/editProperty.ts';
import { toChoice } from '../../properties/typedValues.ts';
import { isAmongCopies } from '../../../modelling/external/copies.ts';
import { ownerOf } from '../../properties/owner.ts';
import type { WindowState } from '../../store/state.ts';
import { getTarget } from '../../store/targets.ts';

/** What a click on a node's type offers. Nothing for a reference and what it shows: their types are the definition's. */
export const getNodeDropdown = (state: WindowState, node: TreeNode): ShownMenu => {
  const { item, face, category, path } = node;
  if (isOnlyShown(state)) return [];
  if (node.isInReference || item.type === 'reference' || isInView(state.mainModel, path)) return [];
  if (isAmongCopies(state.mainModel, path)) return [];
  // getDetails gives a single group, hence the brackets, while getTypes gives several. For a type
  // without details the first group is empty, and hasItems removes it.
  if (face.shape === 'field') return [getDetails(state, node), ...getTypes(state, node)].filter(hasItems);

  return category === 'collection' || category === 'nestedCollection'
    ? getEntityChoices(state, node).filter(hasItems)
    : [];
};

const hasItems = (group: readonly ShownItem[]): boolean => group.length > 0;

const getOwner = ({ category, path, item }: TreeNode) => ownerOf({ category, path }, item);

const getTypes = (state: WindowState, node: TreeNode): ShownMenu => {
  const { item, path } = node;
  const types = getTypeList({ target: getTarget(state), model: state.mainModel, path });
  // The present type is ticked and stays enabled even where the list disables it, but gets no
  // action, so choosing it changes nothing.
  const own = typeOf(item);
  // A map keeps the order in which its keys were first added, so the groups appear in the order of
  // the type list.
  return [...Map.groupBy(types, ({ group }) => group).values()].map((group) =>
    group.map(({ name, value, isDisabled }) => ({
      id: value,
      text: name,
      isEnabled: !isDisabled || value === own,
      isTicked: value === own,
      ...(value !== own && { run: chooseType({ owner: getOwner(node), value, choices: { types, definitions: [] } }) }),
    })),
  );
};

/**
 * The set admits undefined in its type only because a descriptor's fieldKeyword is optional, and
 * has() would not accept it otherwise.
 */
const detailKeywords: ReadonlySet<string | undefined> = new Set(['mode', 'subtype', 'format']);

/** What says more about the present type, each in a menu of its own. */
const getDetails = (state: WindowState, node: TreeNode): readonly ShownItem[] => {
  const target = getTarget(state);
  // Two filters follow each other: the first keeps enabled descriptors for the keywords above that
  // have options, the second judges those by the item and its context.
  const descriptors = filterConfig({
    descriptors: getPropertiesOfType(target, typeOf(node.item)).filter(
      ({ fieldKeyword, options, disabled }) => detailKeywords.has(fieldKeyword) && options?.length && !disabled,
    ),
    item: node.item,
    context: getDependencyContext({ target, model: state.mainModel, path: node.path }),
  });
  // The prefix keeps these ids apart from those of the options inside: 'of mode' opens the menu in
  // which 'mode double' is an option.
  return descriptors.map((descriptor) => ({
    id: `of ${descriptor.fieldKeyword}`,
    text: getLabel(target, descriptor),
    isEnabled: true,
    groups: [getOptions(node, descriptor)],
  }));
};

/**
 * A descriptor's name need not be a key of the texts. If no text is found, the name itself is the
 * label.
 */
const getLabel = (target: TargetConfigs, { fieldName = '' }: PropertyDescriptor): string =>
  findText(target, fieldName as TextKey) ?? fieldName;

/** An entity is an object or an array. Some targets also have a list of the names that it may take. */
const getEntityChoices = (state: WindowState, node: TreeNode): ShownMenu => {
  const target = getTarget(state);
  // One enabled entry with this action, in any structure of the target's entity level, is enough
  // to offer the two shapes.
  const hasType = getEntityLevel(target).some(({ structure }) =>
    structure.some(({ changeAction, disabled }) => changeAction === 'changeTypeOfCollection' && !disabled),
  );
  // These two are made here in the form of descriptors, so that getOptions can treat them like the
  // details of a field. A target without a list of names yields an empty group, which the caller
  // drops.
  const types = { fieldKeyword: 'type', changeAction: 'changeTypeOfCollection', options: ['object', 'array'] };
  const names = {
    fieldKeyword: 'collectionName',
    changeAction: 'changeCollectionBusinessName',
    options: getOfferedNames(target, node.item) ?? [],
  };
  return [...(hasType ? [types] : []), names].map((choice) => getOptions(node, { ...choice, fieldType: 'select' }));
};

/**
 * Makes one item for each option, ticked if the node's property has that value. An option without
 * a name is shown as a dash, so that its row can still be seen.
 */
const getOptions = (node: TreeNode, descriptor: PropertyDescriptor): readonly ShownItem[] =>
  (descriptor.options ?? []).map(toChoice).map(({ name, value }) => ({
    id: `${descriptor.fieldKeyword} ${name}`,
    text: name || '—',
    isEnabled: true,
    isTicked: (getProperty(node.item, descriptor.fieldKeyword ?? '') ?? '') === value,
    run: changeProperty({ owner: getOwner(node), descriptor, value }),
  }));
