/*
 * Edits a colour with a button that shows it and a popover that offers others. The colour shown is
 * the property's own, or else the usual one of the box, or else the default of the descriptor. A
 * choice in the palette goes through writeColor to onChange, and the popover is placed beside the
 * button whenever it is toggled.
 */
import { useId, useRef, type CSSProperties } from 'react';
import { placeMenu } from '../../frame/menus/placeMenu.ts';
import { readColor, type PickedColor } from '../../../model/color.ts';
import { writeColor } from '../colors.ts';
import { ColorPalette } from '../../frame/colors/ColorPalette.tsx';
import type { InputProps } from '../paneContext.tsx';
import { findUsualColor } from '../../../diagrams/scene/usualColors.ts';
import { useWindowState } from '../../frame/hooks.tsx';
import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import { getAppearance } from '../../frame/appearance.ts';

const boxColors: ReadonlySet<unknown> = new Set(['color', 'backgroundColor']);

/** Shows a colour. Pressed, it offers others beside it. */
export const ColorInput = ({ owner, descriptor, value, inputId, isDisabled, tooltip, onChange }: InputProps) => {
  const popupId = useId();
  const popup = useRef<HTMLDivElement>(null);
  const button = useRef<HTMLButtonElement>(null);
  const { path } = owner.selected;
  const isOfBox = path.length === 1 && boxColors.has(descriptor.fieldKeyword);
  // Only the two colours of an item whose path has a single id have a usual colour to look up. For
  // all else the selector gives false and spares the search.
  const usual = useWindowState(({ mainModel }) => isOfBox && findUsualColor(mainModel, path[0] ?? ''));
  // The first value that can be read as a colour wins. If none can, color is undefined and the
  // button shows no code.
  const color = readColor(value) ?? readColor(usual) ?? readColor(descriptor.defaultValue);
  const isOnDark = useWindowState(({ appearance }) => getAppearance(appearance) === 'dark');
  // Containers lie behind all else, where other colours are seen on a dark diagram.
  const { colors: onDark } = erdConfig.container.dark;
  const offered = isOnDark && owner.selected.category === 'bucket' ? onDark : (descriptor.options ?? []).map(String);
  const hasAlpha = descriptor.colorPickerOptions?.showAlpha ?? false;

  const choose = (chosen: PickedColor | undefined) => {
    onChange(writeColor(owner, chosen));
    // The popup stays open if the opacity can be set, since a person will want to try several values.
    if (!hasAlpha || !chosen) popup.current?.hidePopover();
  };
  // Runs on the popover's toggle and not before it opens, because an element that isn't displayed
  // measures 0 by 0 and couldn't be placed by its size.
  const place = () => {
    const element = popup.current;
    const anchor = button.current?.getBoundingClientRect();
    if (!element || !anchor) return;
    const size = { width: element.offsetWidth, height: element.offsetHeight };
    // placeMenu is told of a smaller window: with an inner width of 1000 it reckons with 992.
    const window = { width: innerWidth - margin, height: innerHeight - margin };
    const { x, y } = placeMenu({ anchor, size, window, side: 'below' });
    element.style.translate = `${x}px ${y}px`;
  };

  return (
    <span className="values" style={{ '--box-color': color?.hex } as CSSProperties}>
      <button
        ref={button}
        type="button"
        id={inputId}
        className="input"
        title={tooltip}
        disabled={isDisabled}
        popoverTarget={popupId}
      >
        <i className="swatch" />
        <span className="name">{color?.hex}</span>
      </button>
      <div ref={popup} id={popupId} popover="auto" className="menu color-popup" onToggle={place}>
        <ColorPalette colors={offered} color={color} hasAlpha={hasAlpha} onChoose={choose} />
      </div>
    </span>
  );
};

const margin = 8;
