import { memoize } from '../../common/memoize.ts';
import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import type { Container } from '../../model/container.ts';
import type { Id } from '../../model/ids.ts';
import { isRecord } from '../../model/objects.ts';
import type { SceneBox } from './sceneItems.ts';

/** The colours of what nobody has coloured. One glance shall tell containers apart, and views from entities. */

/** The look's own, in an order in which neighbours differ most. */
const containerColors = ['#4f8fc4', '#b8923a', '#9179c6', '#7c9a4a', '#c56f8f', '#6f8896', '#c87a58'] as const;
const viewColor = '#8c8c86';

/** By container: the colour that a person gave it, or else the next of the look's. */
export const getContainerColors = memoize(
  (containers: readonly Container[]): ReadonlyMap<Id, string> =>
    new Map(
      containers.map((container, place) => [
        container.id,
        readOwnColor(container) ?? containerColors[place % containerColors.length] ?? containerColors[0],
      ]),
    ),
);

/** An entity has the colour of its container. */
export const getUsualBoxColor = (category: SceneBox['category'], ofContainer: string | undefined): string => {
  if (category === 'collection') return ofContainer ?? containerColors[0];
  return category === 'view' ? viewColor : erdConfig.collectionBoxColors.default.graphConnection;
};

/** Containers keep the parts of their colour without a record around them. */
const readOwnColor = ({ backgroundColor }: Container): string | undefined => {
  const { r, g, b, a = 1 } = isRecord(backgroundColor) ? backgroundColor : {};
  return [r, g, b, a].every(Number.isFinite) ? `rgba(${[r, g, b, a].join(', ')})` : undefined;
};
