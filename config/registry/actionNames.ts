import { builtInTargets } from '../builtInTargets.ts';
import { withNested } from '../descriptors/search.ts';
import { getDecorativeSymbolProperties, getDiagramViewProperties } from '../levels/drawnItems.ts';
import { sharedField } from '../levels/fields/sharedField.ts';
import { listAllProperties } from '../levels/textProperties.ts';
import * as levelActions from '../plugins/levelActions.ts';

let known: ReadonlySet<unknown> | undefined;

/**
 * Whether an action exists, because one of the application's own descriptors uses it or because it is offered to
 * plugins.
 */
export const isKnownActionName = (name: string): boolean => {
  const listings = [listAllProperties, getDecorativeSymbolProperties, getDiagramViewProperties];
  known ??= new Set([
    ...[
      ...builtInTargets.flatMap((target) => listings.flatMap((list) => list(target))),
      ...withNested(Object.values(sharedField)),
    ].flatMap(({ changeAction, onCoupleAction }) => [changeAction, onCoupleAction]),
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
