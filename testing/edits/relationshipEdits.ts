/*
 * A table of ready-made thunks under readable names, each built once, when the module loads, by
 * calling an action creator with fixed arguments. Nothing is dispatched here: whoever takes an
 * entry dispatches it against a store whose model holds the ids used below. No entry takes a
 * result from another. The two that color a line differ only in `diagramId`, so they tell a style
 * set without a diagram from one set for a single view.
 */
import type { Thunk } from '../../ui/store/store.ts';
import { addRelationship, addRelationshipViaDragAndDrop } from '../../ui/editing/relationships/addRelationship.ts';
import {
  addCompositeChildFields,
  addCompositeParentFields,
  removeCompositeChildField,
  removeCompositeParentField,
  replaceCompositeParentField,
  setChildEntityOfRelationship,
  setParentEntityOfRelationship,
} from '../../ui/editing/relationships/ends.ts';
import { changeRelationshipStyleBlockProperty } from '../../ui/editing/relationships/lineStyle.ts';
import { renameRelationship } from '../../ui/editing/relationships/names.ts';
import { setTypeOfRelationship } from '../../ui/editing/relationships/relationshipType.ts';
import { removeRelationship } from '../../ui/editing/relationships/removeRelationship.ts';

/**
 * Has to be the id of a relationship in the model. Adding and drawing go without it, and replacing
 * a parent field is given the path of a field, `orders.buyer`, instead.
 */
const relationshipId = 'places';
/**
 * A path of ids from the entity down, here to a field nested in `address`. Three entries share
 * this one array, so it must not be changed in place.
 */
const city = ['customers', 'address', 'city'];

/** One edit of relationships of every kind, for the table in `exampleEdits.ts`. */
export const relationshipEdits: Readonly<Record<string, Thunk<unknown>>> = {
  'add a relationship': addRelationship(),
  'draw a relationship': addRelationshipViaDragAndDrop({
    relationship: { parentField: city, childField: ['orders', 'orderId'] },
  }),
  'rename a relationship': renameRelationship({ relationshipId, value: 'orders' }),
  'change the type of a relationship': setTypeOfRelationship({ relationshipId, value: 'Foreign Master' }),
  'begin a relationship at another entity': setParentEntityOfRelationship({ relationshipId, value: 'orders' }),
  'end a relationship at another entity': setChildEntityOfRelationship({ relationshipId, value: 'customers' }),
  'add a parent field': addCompositeParentFields({ relationshipId, paths: [city] }),
  'add a child field': addCompositeChildFields({ relationshipId, paths: [['orders', 'orderId']] }),
  'replace a parent field': replaceCompositeParentField({ path: ['orders', 'buyer'], value: city }),
  'take a parent field out of a relationship': removeCompositeParentField({ relationshipId, index: 0 }),
  'take a child field out of a relationship': removeCompositeChildField({ relationshipId, index: 0 }),
  'color a line': changeRelationshipStyleBlockProperty({ relationshipId, fieldKeyword: 'color', value: '#c04f17' }),
  'color a line in a diagram view': changeRelationshipStyleBlockProperty({
    relationshipId,
    fieldKeyword: 'color',
    value: '#c04f17',
    diagramId: 'overview',
  }),
  'remove a relationship and free its fields': removeRelationship({ relationshipId }),
};
