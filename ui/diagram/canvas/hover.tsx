import { getRowBeside, type Hit } from '../../../diagrams/scene/hitTest.ts';
import { getLineText } from '../../../diagrams/scene/lineText.ts';
import { getSymbolTitle } from '../../../diagrams/scene/referredSymbols.ts';
import { getRowText } from '../../../diagrams/scene/rowText.ts';
import type { Pointer } from '../stage/gesture.ts';
import { getResizeCursor } from './gestures.tsx';
import type { PointerStage } from './pointer.tsx';

/** Shows what a press would do: by the cursor, by a tooltip, and by lighting up the row. */
export const showHover = (stage: PointerStage, { point }: Pointer): void => {
  const hit = stage.getHit(point);
  const { host } = stage;
  host.style.cursor = getCursor(hit, stage.getProps()?.isPointerMode ?? true);
  const tooltip = getIconTooltip(hit, point) ?? getTooltip(hit, stage);
  if (host.title !== tooltip) host.title = tooltip;

  const before = stage.getHover();
  if (hit.kind !== 'box') {
    stage.setHover(undefined);
    return;
  }
  // Between a row and the dot beside it lies the edge of the box, so the dot stays while the pointer is on that.
  const row = 'row' in hit.part ? hit.part.row : hit.part.name === 'edge' ? getRowBeside(hit.item, point) : undefined;
  if (before?.box !== hit.item || before.row !== row) stage.setHover({ box: hit.item, row });
};

const getCursor = (hit: Hit, isPointerMode: boolean): string => {
  if (hit.kind === 'canvas' || hit.kind === 'container') return isPointerMode ? '' : 'grab';
  if (hit.kind === 'annotation') return hit.edges ? getResizeCursor(hit.edges) : '';
  if (hit.kind !== 'box') return '';
  const { part } = hit;
  if (part.name === 'edge') return getResizeCursor(part.edges);

  return part.name === 'anchor' ? 'crosshair' : '';
};

/** The target's icons say of which kind an entity is. */
const getIconTooltip = (hit: Hit, { x }: Pointer['point']): string | undefined =>
  hit.kind === 'box' && hit.part.name === 'header' && x < hit.item.x + iconEnd ? hit.item.icon?.tooltip : undefined;

const iconEnd = 26;

/** Names that were cut stand whole in the tooltip. */
const getTooltip = (hit: Hit, { getTexts, getScene, getContent }: PointerStage): string => {
  if (hit.kind === 'line') return getLineText(hit.item, getScene(), getContent().reader);
  if (hit.kind === 'container') return hit.item.title;
  if (hit.kind === 'annotation') return getSymbolTitle(hit.item.symbol);
  if (hit.kind !== 'box') return '';
  const { item, part } = hit;
  if (part.name === 'button') return getTexts().describeButton(part.button, item);

  if (!('row' in part)) return [item.title, getTexts().describeBoxState(item)].filter(Boolean).join('\n');
  const row = item.list.rows[part.row];
  return [getRowText(item.list, part.row), row && getTexts().describeRowState(row)].filter(Boolean).join('\n');
};
