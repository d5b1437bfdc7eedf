import { useId, useRef, type CSSProperties } from 'react';
import { getText } from '../../../config/texts/getText.ts';
import { placeMenu } from '../../shell/menus/placeMenu.ts';
import { readColor, writeColor, type PickedColor } from '../colors.ts';
import { usePane, type InputProps } from '../paneContext.tsx';

/** Shows a colour, and offers the target's palette and any other one. */
export const ColorInput = ({ owner, descriptor, value, inputId, isDisabled, tooltip, onChange }: InputProps) => {
  const { target } = usePane().selection;
  const popupId = useId();
  const popup = useRef<HTMLDivElement>(null);
  const button = useRef<HTMLButtonElement>(null);
  const color = readColor(value) ?? readColor(descriptor.defaultValue);
  const hasAlpha = descriptor.colorPickerOptions?.showAlpha ?? false;

  const choose = (chosen: PickedColor | undefined) => {
    onChange(writeColor(owner, chosen));
    if (!hasAlpha || !chosen) popup.current?.hidePopover();
  };
  const place = () => {
    const [element, anchor] = [popup.current, button.current?.getBoundingClientRect()];
    if (!element || !anchor) return;
    const size = { width: element.offsetWidth, height: element.offsetHeight };
    const { x, y } = placeMenu({ anchor, size, window: { width: innerWidth, height: innerHeight }, side: 'below' });
    element.style.translate = `${x}px ${y}px`;
  };

  const style = { '--box-color': color?.hex } as CSSProperties;
  return (
    <span className="values" style={style}>
      <button ref={button} type="button" id={inputId} className="input" title={tooltip} disabled={isDisabled} popoverTarget={popupId}>
        <i className="swatch" />
        <span className="name">{color?.hex}</span>
      </button>
      <div ref={popup} id={popupId} popover="auto" className="menu color-popup" onToggle={place}>
        <div className="palette">
          {(descriptor.options ?? []).map(String).map((hex) => (
            <button
              type="button"
              key={hex}
              className="palette-color"
              style={{ '--box-color': hex } as CSSProperties}
              title={hex}
              aria-label={hex}
              aria-pressed={hex.toLowerCase() === color?.hex}
              onClick={() => choose({ hex: hex.toLowerCase(), alpha: color?.alpha ?? 1 })}
            />
          ))}
        </div>
        <div className="values">
          <input
            type="color"
            className="input"
            aria-label={getText(target, 'OPTIONS___COLOR_TOOLTIP')}
            defaultValue={color?.hex}
            key={color?.hex}
            onBlur={({ target: { value: hex } }) => hex !== color?.hex && choose({ hex, alpha: color?.alpha ?? 1 })}
          />
          {hasAlpha && color && (
            <input
              type="range"
              min={0}
              max={100}
              key={color.alpha}
              defaultValue={Math.round(color.alpha * 100)}
              aria-label={getText(target, 'COLOR_PICKER__OPACITY')}
              onPointerUp={({ currentTarget }) => choose({ ...color, alpha: Number(currentTarget.value) / 100 })}
              onKeyUp={({ currentTarget }) => choose({ ...color, alpha: Number(currentTarget.value) / 100 })}
            />
          )}
          <button type="button" className="button push" onClick={() => choose(undefined)}>
            {getText(target, 'MODAL_WINDOW___RESET')}
          </button>
        </div>
      </div>
    </span>
  );
};
