/*
 * Builds the record of one entity's box and remembers it on two levels: the box itself and the
 * list of rows inside it. Moving, retitling or scrolling a box makes a new box around the same
 * list, while a new reader, other relationships or other folded rows renew both. Each item keeps
 * only its latest request, and weak maps let it go together with the item.
 */
import type { Id } from '../../../model/ids.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import type { ColorValue, ErdBox } from '../layout/record.ts';
import { getScrollRange } from './boxGeometry.ts';
import { getExpandedList, type FieldReader, type FieldRows, type Holder } from './fieldRows.ts';
import type { SceneBox } from './sceneItems.ts';

interface BoxRequest {
  readonly item: Holder;
  readonly category: SceneBox['category'];
  readonly title: string;
  readonly box: ErdBox;
  readonly reader: FieldReader;
  readonly relationships: readonly RelationshipRecord[];
  /** The folded rows of this entity. */
  readonly collapsed: readonly string[];
  readonly scroll: number;
  readonly isWithDescription?: boolean;
  readonly fontStyle?: readonly string[] | undefined;
}

const boxes = new WeakMap<Holder, { readonly request: BoxRequest; readonly result: SceneBox }>();
const lists = new WeakMap<Holder, { readonly request: BoxRequest; readonly result: FieldRows }>();

/** The box of one entity. An entity that looks as before gets the same record again. */
export const getSceneBox = (request: BoxRequest): SceneBox => {
  const known = boxes.get(request.item);
  if (known && isSameBox(known.request, request)) return known.result;

  const { item, category, title, box, scroll, isWithDescription = true, fontStyle } = request;
  const { id, x, y, width, height } = box;
  // Needed before the box, because the list and the height together limit the scroll. If they
  // allow 50, a requested 90 becomes 50 in the box, while the remembered request keeps 90 and so
  // still matches the next one.
  const list = getList(request);
  const color = getColorText(box.color);
  // Turned off, missing, empty or not a string: in each case the box has no description property.
  const description = isWithDescription && (item as { readonly description?: unknown }).description;
  const result: SceneBox = {
    kind: 'box',
    id,
    category,
    item,
    title,
    x,
    y,
    width,
    height,
    list,
    scroll: Math.min(scroll, getScrollRange({ height, list })),
    ...(color ? { color } : {}),
    ...(fontStyle ? { fontStyle } : {}),
    ...(typeof description === 'string' && description ? { description } : {}),
  };
  boxes.set(item, { request, result });

  return result;
};

const getList = (request: BoxRequest): FieldRows => {
  const known = lists.get(request.item);
  if (known && isSameList(known.request, request)) return known.result;

  // A set, since the list looks up the key of each row that has children.
  const result = getExpandedList(request.item, { ...request, collapsed: new Set(request.collapsed) });
  lists.set(request.item, { request, result });

  return result;
};

/**
 * The layout's box is compared by identity, so a new position must arrive in a new record. The
 * item itself needs no check, being the key of the map.
 */
const isSameBox = (one: BoxRequest, other: BoxRequest): boolean =>
  one.box === other.box &&
  one.title === other.title &&
  one.scroll === other.scroll &&
  one.isWithDescription === other.isWithDescription &&
  one.fontStyle === other.fontStyle &&
  isSameList(one, other);

/**
 * Folded keys are compared one by one because groupCollapsed makes new arrays at each call. Order
 * counts: the same keys in another order rebuild the list.
 */
const isSameList = (one: BoxRequest, other: BoxRequest): boolean =>
  one.reader === other.reader &&
  one.relationships === other.relationships &&
  one.collapsed.length === other.collapsed.length &&
  one.collapsed.every((key, index) => key === other.collapsed[index]);

/** A colour as style sheets write it; none for the default one. */
export const getColorText = (color: ColorValue | undefined): string | undefined =>
  color?.rgba ? `rgba(${color.rgba.r}, ${color.rgba.g}, ${color.rgba.b}, ${color.rgba.a})` : color?.hex;

/** The folded rows of each entity: their keys begin with the entity's id. */
export const groupCollapsed = (keys: readonly string[] | undefined): ReadonlyMap<Id, readonly string[]> =>
  Map.groupBy(keys ?? [], (key) => key.slice(0, key.indexOf('.')));
