import { builtInTargets } from '../builtInTargets.ts';
import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import { getDecorativeSymbolProperties, getDiagramViewProperties } from '../levels/drawnItems.ts';
import { sharedField } from '../levels/fields/sharedField.ts';
import { getPropertiesOfTab } from '../levels/itemProperties.ts';
import {
  getContainerLevel,
  getEntityLevel,
  getFieldLevel,
  getModelLevel,
  getViewLevel,
} from '../levels/levelConfigs.ts';
import * as levelActions from '../plugins/levelActions.ts';
import type { TargetConfigs } from '../target.ts';

let known: ReadonlySet<unknown> | undefined;

/**
 * Whether an action exists, because one of the application's own descriptors uses it or because it is offered to
 * plugins.
 */
export const isKnownActionName = (name: string): boolean => {
  known ??= new Set([
    ...[...builtInTargets.flatMap(listDescriptors), ...Object.values(sharedField)].flatMap(listNames),
    ...Object.values(levelActions).flatMap(Object.values),
    ...keyListActions,
  ]);
  return known.has(name);
};

/** These set a list of fields, which then get marks as the list's descriptor says. */
const keyListActions = [
  'addCollectionKeyProperty',
  'addCompositeKey',
  'addCompositeKeyGroup',
  'addCompositePrimaryKeyGroup',
  'addCompositePrimaryKeySingle',
  'addViewKeyProperty',
  'addViewGroupKeyProperty',
  'addViewCompositeKeyGroup',
  'addViewCompositePrimaryKeySingle',
  'addBucketTagProperty',
  'addBucketTagSubProperty',
  'addBucketCompositeKeyProperty',
];

const listDescriptors = (target: TargetConfigs): readonly PropertyDescriptor[] => {
  const { structure, tabs = [] } = getFieldLevel(target);
  return [
    ...[getModelLevel, getContainerLevel, getEntityLevel, getViewLevel].flatMap((getLevel) =>
      getLevel(target).flatMap((tab) => tab.structure),
    ),
    ...Object.entries(structure).flatMap(([type, own]) => [
      ...own,
      ...tabs.flatMap((tab) => getPropertiesOfTab(tab, type)),
    ]),
    ...getDecorativeSymbolProperties(target),
    ...getDiagramViewProperties(target),
  ];
};

const listNames = ({ changeAction, onCoupleAction, structure = [] }: PropertyDescriptor): readonly unknown[] => [
  changeAction,
  onCoupleAction,
  ...structure.flatMap(listNames),
];
