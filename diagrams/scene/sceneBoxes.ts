/*
 * Builds the plain record from which an entity's box is drawn, and returns the same record again
 * as long as its look is unchanged. getSceneBox first compares a few identities, then gathers what
 * determines the look and compares that, and only then creates a new box, with the old rows where
 * they still fit. The results live in a WeakMap shared by all calls. Lines depend on this
 * stability, as their drafts compare boxes by identity. The colour and activation helpers also
 * serve objects without a box.
 */
import type { EntityIcon } from '../../config/target.ts';
import type { Id } from '../../model/ids.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getShownItem } from '../../modelling/edits/shownItems.ts';
import { findInLists, indexById, type ItemIndex } from '../../model/indexById.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import type { BoxOptionEntry, ColorValue, ErdBox } from '../../model/layout.ts';
import { getScrollRange } from './boxGeometry.ts';
import { getExpandedList, type FieldReader, type FieldRows, type Holder } from './fieldRows.ts';
import type { DiagramReader } from './scene.ts';
import type { SceneBox } from './sceneItems.ts';
import type { Entity } from '../../model/entity.ts';
import { dimmedColor, findUsualColor, getUsualBoxColor } from './usualColors.ts';

/** The settings for all boxes of a diagram. They stay the same record until one of them changes. */
export interface BoxSetting {
  /**
   * An unchanged entity must keep the same array here, because isSameList compares it by identity
   * and a new one makes the rows be built again.
   */
  readonly relationships: ReadonlyMap<Id, readonly RelationshipRecord[]>;
  /** The collapsed rows by entity. */
  readonly collapsed: ReadonlyMap<Id, readonly string[]>;
  /**
   * The stored positions by entity. Without an entry, the box starts at 0.
   */
  readonly scrolls: ReadonlyMap<Id, number>;
  readonly isWithDescription: boolean;
  readonly options: ItemIndex<BoxOptionEntry>;
  /** The style of boxes whose options have none. */
  readonly fontStyle: readonly string[] | undefined;
  readonly containerColors: ReadonlyMap<Id, string>;
}

interface BoxRequest {
  readonly item: Holder;
  readonly category: SceneBox['category'];
  readonly box: ErdBox;
  readonly reader: DiagramReader;
  readonly setting: BoxSetting;
}

/** The other data on which the look of a box depends, besides its entity. */
interface BoxParts {
  readonly title: string;
  readonly icon: EntityIcon | undefined;
  readonly color: string;
  readonly isDimmed: boolean;
  readonly box: ErdBox;
  readonly reader: FieldReader;
  readonly relationships: readonly RelationshipRecord[];
  readonly collapsed: readonly string[];
  /**
   * The stored position, not yet limited. With 120 stored and a scroll range of 80, createBox
   * gives the box 80.
   */
  readonly scroll: number;
  readonly isWithDescription: boolean;
  /**
   * Compared by identity, so an equal but new array leads to a new box record.
   */
  readonly fontStyle: readonly string[] | undefined;
}

interface KnownBox {
  readonly parts: BoxParts;
  readonly result: SceneBox;
  /** As long as the settings are the same, the other members needn't be compared. */
  setting: BoxSetting;
}

/**
 * Holds one result per entity record, so a later request with another box replaces it. An entity
 * replaced by a new record has no entry and gets a new box.
 */
const boxes = new WeakMap<Holder, KnownBox>();

/** Returns the box of an entity. If its look hasn't changed, the same record is returned again. */
export const getSceneBox = (request: BoxRequest): SceneBox => {
  const { item, category, box, setting } = request;
  const known = boxes.get(item);
  // Must be the same reader for unchanged fields, or both the quick check below and the reuse of
  // rows fail.
  const reader = request.reader.getFieldReader(item);
  if (known?.setting === setting && known.parts.box === box && known.parts.reader === reader) return known.result;

  const parts = getParts(request, reader);
  if (known && isSameBox(known.parts, parts)) {
    // Remembers the new settings, so that the next call with them passes the quick check instead
    // of gathering the parts again.
    known.setting = setting;
    return known.result;
  }
  // Moving or recolouring a box leaves its rows as they are, so the former list is kept.
  const list = known && isSameList(known.parts, parts) ? known.result.list : getList(item, parts);
  const result = createBox({ item, category, parts, list });
  boxes.set(item, { parts, result, setting });

  return result;
};

const getParts = ({ item, category, box, reader, setting }: BoxRequest, fieldReader: FieldReader): BoxParts => {
  // Readers without this optional method give undefined, which counts as switched on.
  const isDimmed = reader.isSwitchedOff?.(item) === true;
  const ownColor =
    getColorText(box.color) || getUsualBoxColor(category, setting.containerColors.get((item as Entity).bucketId ?? ''));
  return {
    title: reader.getTitle(item),
    icon: reader.getIcon?.(item),
    color: isDimmed ? dimmedColor : ownColor,
    isDimmed,
    box,
    reader: fieldReader,
    relationships: setting.relationships.get(box.id) ?? noRelationships,
    collapsed: setting.collapsed.get(box.id) ?? noKeys,
    scroll: setting.scrolls.get(box.id) ?? 0,
    isWithDescription: setting.isWithDescription,
    fontStyle: (setting.options.get(box.id)?.['fontStyle'] as BoxSetting['fontStyle']) ?? setting.fontStyle,
  };
};

const noKeys: readonly string[] = [];
/**
 * One shared array for all entities without relationships. A fresh one per call would fail the
 * identity check in isSameList each time.
 */
const noRelationships: readonly never[] = [];

const getList = (item: Holder, parts: BoxParts): FieldRows =>
  getExpandedList(item, { ...parts, collapsed: new Set(parts.collapsed) });

interface NewBox extends Pick<BoxRequest, 'item' | 'category'> {
  readonly parts: BoxParts;
  readonly list: FieldRows;
}

const createBox = ({ item, category, parts, list }: NewBox): SceneBox => {
  const { title, icon, color, isDimmed, box, scroll, isWithDescription, fontStyle } = parts;
  const { id, x, y, width, height } = box;
  const text = isWithDescription && (item as { readonly description?: unknown }).description;
  // Drops false (descriptions are off), a missing description and an empty one alike. The text
  // needs no place in BoxParts, as it comes from the item, which is the key of the cache.
  const description = typeof text === 'string' && text ? { description: text } : {};

  return {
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
    scroll: Math.min(scroll, getScrollRange({ width, height, list, ...description })),
    ...(icon ? { icon } : {}),
    color,
    ...(isDimmed && { isDimmed }),
    ...(fontStyle ? { fontStyle } : {}),
    ...description,
  };
};

/**
 * Position, size and chosen colour are covered by the identity of the box record. The rows come
 * last, since only they need a loop.
 */
const isSameBox = (one: BoxParts, other: BoxParts): boolean =>
  one.box === other.box &&
  one.title === other.title &&
  one.icon === other.icon &&
  one.color === other.color &&
  one.isDimmed === other.isDimmed &&
  one.scroll === other.scroll &&
  one.isWithDescription === other.isWithDescription &&
  one.fontStyle === other.fontStyle &&
  isSameList(one, other);

/**
 * Collapsed keys are compared one by one, because groupCollapsed creates new arrays with each
 * call. Their order counts: a, b differs from b, a.
 */
const isSameList = (one: BoxParts, other: BoxParts): boolean =>
  one.reader === other.reader &&
  one.relationships === other.relationships &&
  one.collapsed.length === other.collapsed.length &&
  one.collapsed.every((key, index) => key === other.collapsed[index]);

/** Returns a colour in the notation of style sheets, or undefined for the default one. */
export const getColorText = (color: ColorValue | undefined): string | undefined =>
  color?.rgba ? `rgba(${color.rgba.r}, ${color.rgba.g}, ${color.rgba.b}, ${color.rgba.a})` : color?.hex;

/** Returns the colour with which an object is drawn, also where it has no box of its own. */
export const findBoxColor = (model: Model, boxes: readonly ErdBox[], id: Id): string | undefined => {
  const item = findInLists<TreeItem>([model.collections, model.views], id);
  // Being switched off wins over a chosen colour, as in getParts.
  if (item && isSwitchedOff(model, item)) return dimmedColor;
  return getColorText(indexById(boxes).get(id)?.color) || findUsualColor(model, id);
};

/**
 * Only an explicit false counts, so an item without the property is switched on.
 */
export const isSwitchedOff = (model: Model, item: TreeItem): boolean => getShownItem(model, item).isActivated === false;

/** Groups the keys of collapsed rows by entity, whose id comes first in them. */
export const groupCollapsed = (keys: readonly string[] | undefined): ReadonlyMap<Id, readonly string[]> =>
  Map.groupBy(keys ?? [], (key) => key.slice(0, key.indexOf('.')));
