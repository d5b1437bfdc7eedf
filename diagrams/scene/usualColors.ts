import { memoize } from '../../common/memoize.ts';
import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import type { Container } from '../../model/container.ts';
import type { Id } from '../../model/ids.ts';
import { isRecord } from '../../model/objects.ts';
import type { SceneBox } from './sceneItems.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';

/** The default colours, which help to distinguish containers from each other, and views from entities. */

/** The colours for containers, in an order in which neighbours differ most. */
const containerColors = ['#4f8fc4', '#b8923a', '#9179c6', '#7c9a4a', '#c56f8f', '#6f8896', '#c87a58'] as const;
const viewColor = '#8c8c86';

/** The colour of objects that are switched off, whatever their own is. */
export const dimmedColor = '#96a2a2';

/**
 * Returns the colours by container: its own colour, or else the next default colour that no other container has chosen.
 */
export const getContainerColors = memoize((containers: readonly Container[]): ReadonlyMap<Id, string> => {
  const owned = new Set(containers.map((container) => readOwnColor(container)?.slice(0, '#rrggbb'.length)));
  const unused = containerColors.filter((color) => !owned.has(color));
  const colors = unused.length > 0 ? unused : containerColors;

  return new Map(
    containers.map((container, place) => [
      container.id,
      readOwnColor(container) ?? colors[place % colors.length] ?? containerColors[0],
    ]),
  );
});

/** Stores the present default colours of containers after their order has changed, so that they keep them. */
export const keepContainerColors = (model: Model, { buckets: before = [] }: Model): Model => {
  const { buckets = [] } = model;
  const former = getContainerColors(before);
  const now = getContainerColors(buckets);
  if (buckets.every(({ id }) => (former.get(id) ?? now.get(id)) === now.get(id))) return model;

  const keepColor = (container: Container): Container => {
    const hex = former.get(container.id);
    if (!hex || readOwnColor(container)) return container;
    const [r, g, b] = [1, 3, 5].map((start) => Number.parseInt(hex.slice(start, start + 2), 16));
    return { ...container, backgroundColor: { r, g, b, a: 1 } };
  };
  return { ...model, buckets: buckets.map(keepColor) };
};

/** Returns the default colour of an entity, which is that of its container without transparency. */
export const getUsualBoxColor = (category: SceneBox['category'], ofContainer: string | undefined): string => {
  if (category === 'collection') return ofContainer?.slice(0, '#rrggbb'.length) ?? containerColors[0];
  return category === 'view' ? viewColor : erdConfig.collectionBoxColors.default.graphConnection;
};

/** Returns the colour with which a container, entity or view is drawn if it has none of its own. */
export const findUsualColor = ({ buckets = [], collections, views }: Model, id: Id): string | undefined => {
  const colors = getContainerColors(buckets);
  const entity = indexById(collections).get(id);
  if (entity) return getUsualBoxColor('collection', colors.get(entity.bucketId ?? ''));
  return indexById(views).has(id) ? viewColor : colors.get(id);
};

/** For containers, the members of the colour are stored directly, without a record around them. */
const readOwnColor = ({ backgroundColor }: Container): string | undefined => {
  const { r, g, b, a = 1 } = isRecord(backgroundColor) ? backgroundColor : {};
  if (![r, g, b, a].every(Number.isFinite)) return undefined;
  const parts = [r, g, b, 255 * Number(a)].map((part) => Math.round(Number(part)).toString(16).padStart(2, '0'));
  return `#${parts.join('')}`;
};
