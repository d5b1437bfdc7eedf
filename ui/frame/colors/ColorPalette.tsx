/*
 * Offers swatches, a free colour input, an opacity slider on request and a reset, and reports what
 * is chosen through `onChoose`. The choice isn't kept here: it comes back in as `color`. The two
 * inputs hold their own value while they are used, and their keys are made from the current
 * colour, so a new hex or alpha mounts them afresh with it.
 */
import type { CSSProperties } from 'react';
import { getTargetText } from '../../../config/texts/getText.ts';
import { useWording } from '../hooks.tsx';
import './colors.css';
import type { PickedColor } from '../../../model/color.ts';

interface ColorPaletteProps {
  readonly colors: readonly string[];
  /**
   * Undefined while the default applies: no swatch is pressed then, and there is no slider, as an
   * opacity needs a colour to belong to.
   */
  readonly color: PickedColor | undefined;
  readonly hasAlpha?: boolean;
  /** Called without a colour to go back to the default. */
  readonly onChoose: (color: PickedColor | undefined) => void;
}

/** The colours that are offered, any other one, and the way back to the default. */
export const ColorPalette = ({ colors, color, hasAlpha = false, onChoose }: ColorPaletteProps) => {
  const wording = useWording();
  // Carried over when another hex is chosen; the first choice after the default is opaque.
  const alpha = color?.alpha ?? 1;
  const chooseHex = (hex: string) => hex !== color?.hex && onChoose({ hex, alpha });
  // The slider counts in percent: an alpha of 0.5 stands at 50, and a move to 75 reports 0.75 with
  // the same hex.
  const chooseAlpha = (percent: string) => color && onChoose({ ...color, alpha: Number(percent) / 100 });
  return (
    <>
      <div className="palette">
        {colors.map((each) => {
          // Lower case, to match the form of a picked hex: `#2196F3` in the list is pressed for
          // `#2196f3`. It is the key, too, so the list must not hold one colour in two spellings.
          const hex = each.toLowerCase();
          return (
            <button
              type="button"
              key={hex}
              className="palette-color"
              style={{ '--box-color': hex } as CSSProperties}
              title={each}
              aria-label={each}
              aria-pressed={hex === color?.hex}
              onClick={() => onChoose({ hex, alpha })}
            />
          );
        })}
      </div>
      <div className="values">
        {/* Reports each colour on the way; the one where the person stops is the choice. */}
        <input
          key={color?.hex}
          type="color"
          className="input"
          aria-label={getTargetText(wording, 'OPTIONS___COLOR_TOOLTIP')}
          defaultValue={color?.hex}
          onBlur={({ target }) => chooseHex(target.value)}
        />
        {hasAlpha && color && (
          <input
            key={alpha}
            type="range"
            min={0}
            max={100}
            defaultValue={Math.round(alpha * 100)}
            aria-label={getTargetText(wording, 'COLOR_PICKER__OPACITY')}
            onPointerUp={({ currentTarget }) => chooseAlpha(currentTarget.value)}
            onKeyUp={({ currentTarget }) => chooseAlpha(currentTarget.value)}
          />
        )}
        <button type="button" className="button push" onClick={() => onChoose(undefined)}>
          {getTargetText(wording, 'MODAL_WINDOW___RESET')}
        </button>
      </div>
    </>
  );
};
