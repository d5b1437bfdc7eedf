import type { Entity } from './entity.ts';
import type { TreeItem } from './field.ts';
import type { Model } from './model.ts';
import type { View } from './view.ts';

/** The lists that a model keeps its items in. Files name the items in this order. */
export const itemLists = [
  'collections',
  'views',
  'buckets',
  'relationships',
  'graphConnections',
  'diagramViews',
  'decorativeSymbols',
] as const satisfies readonly (keyof Model)[];

export type ItemListName = (typeof itemLists)[number];

export const definitionBlocks = [
  'definitions',
  'externalDefinitions',
  'vodaravoDefinitions',
] as const satisfies readonly (keyof Model)[];

/** Everything that stands in the model itself and not in another item: its objects, then its definitions. */
export const getTopItems = (model: Model): readonly TreeItem[] => [
  ...itemLists.flatMap((name): readonly TreeItem[] => model[name] ?? []),
  ...definitionBlocks.flatMap((name): readonly TreeItem[] => model[name]?.properties ?? []),
];

export const listEntitiesAndViews = ({
  collections = [],
  views = [],
}: Pick<Model, 'collections' | 'views'>): readonly (Entity | View)[] => [...collections, ...views];

/** The lists whose items have fields. */
export const treeLists = ['collections', 'views', 'graphConnections'] as const;

/** Whatever has fields, beside definitions: entities, views, and the edges of graphs. */
export const listTrees = (model: Pick<Model, (typeof treeLists)[number]>): readonly TreeItem[] =>
  treeLists.flatMap((name): readonly TreeItem[] => model[name] ?? []);
