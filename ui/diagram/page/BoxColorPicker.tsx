import { useEffect, useRef } from 'react';
import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import type { Id } from '../../../model/ids.ts';
import { changeBoxSetting, getBoxSettings } from '../../editing/diagramViews/boxSettings.ts';
import { readColor, type PickedColor } from '../../../model/color.ts';
import { ColorPalette } from '../../frame/colors/ColorPalette.tsx';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { placeMenu } from '../../frame/menus/placeMenu.ts';
import type { Point } from '../../../model/layout.ts';

interface BoxColorPickerProps {
  readonly id: Id;
  readonly diagramId: Id | undefined;
  /** Where the box's button was pressed, in the window. */
  readonly place: Point;
  readonly onClose: () => void;
}

/** Colours for one box, beside its button. Choosing one closes it, as does pressing anything else. */
export const BoxColorPicker = ({ id, diagramId, place, onClose }: BoxColorPickerProps) => {
  const dispatch = useWindowDispatch();
  const popup = useRef<HTMLDivElement>(null);
  const color = useWindowState((state) => getBoxSettings(state, id, diagramId)['color']);

  useEffect(() => {
    const element = popup.current;
    if (!element) return undefined;
    // The press that asked for it has to be over: it would close the popup again.
    const frame = requestAnimationFrame(() => {
      element.showPopover();
      const size = { width: element.offsetWidth, height: element.offsetHeight };
      const window = { width: innerWidth - margin, height: innerHeight - margin };
      const { x, y } = placeMenu({ anchor: { ...place, width: 0, height: margin }, size, window, side: 'below' });
      element.style.translate = `${x}px ${y}px`;
      element.querySelector<HTMLElement>('[aria-pressed="true"], button')?.focus();
    });

    return () => cancelAnimationFrame(frame);
  }, [place]);

  useEffect(() => {
    // By itself, a popup closes at a press of the main button only.
    const press = ({ target }: PointerEvent) => {
      if (!popup.current?.contains(target as Node)) popup.current?.hidePopover();
    };
    addEventListener('pointerdown', press, { capture: true });
    return () => removeEventListener('pointerdown', press, { capture: true });
  }, []);

  const choose = (chosen: PickedColor | undefined): void => {
    const value = chosen ? { hex: chosen.hex } : {};
    dispatch(changeBoxSetting({ id, fieldKeyword: 'color', value, diagramId }));
    popup.current?.hidePopover();
  };

  return (
    <div
      ref={popup}
      popover="auto"
      className="menu color-popup"
      onToggle={({ newState }) => newState === 'closed' && onClose()}
    >
      <ColorPalette
        colors={erdConfig.collectionBoxColors.colorPickerOptions}
        color={readColor(color)}
        onChoose={choose}
      />
    </div>
  );
};

const margin = 8;
