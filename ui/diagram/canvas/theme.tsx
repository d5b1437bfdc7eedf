import type { TextStyle } from '../../../diagrams/scene/textRuler.ts';
import { fonts } from '../../../diagrams/scene/fonts.ts';

/** The colours and fonts of a diagram, read once from the tokens of the look that is on. */
export interface Theme {
  readonly canvas: string;
  readonly dot: string;
  readonly box: string;
  readonly text: string;
  readonly secondary: string;
  readonly line: string;
  readonly relationship: string;
  /** Of thousands of lines in a small picture, which would drown the boxes otherwise. */
  readonly farRelationship: string;
  readonly accent: string;
  readonly accentBackground: string;
  readonly key: string;
  readonly shadow: string;
  readonly hover: string;
  readonly icon: string;
  readonly scrollThumb: string;
  readonly note: string;
  readonly error: string;
  readonly fonts: Readonly<Record<TextStyle, string>>;
  /** The canvas in a colour that the person chose. In the dark it only takes its tint: names stay readable. */
  readonly getGround: (color: string) => string;
  /** The shades of a box or container in a colour that the person chose. */
  readonly getShades: (color: string) => Shades;
}

export interface Shades {
  readonly border: string;
  readonly header: string;
  readonly strip: string;
  readonly containerBorder: string;
  readonly container: string;
}

export const readTheme = (host: HTMLElement): Theme => {
  const probe = document.createElement('i');
  probe.hidden = true;
  host.append(probe);
  const resolve = createColorReader(probe);
  const shades = new Map<string, Shades>();
  const mix = (color: string, share: number, other: string): string =>
    resolve(`color-mix(in oklab, ${color} ${share}%, ${other})`);

  return {
    canvas: resolve('var(--canvas-background-color)'),
    dot: resolve('var(--canvas-dot-color)'),
    box: resolve('var(--box-background-color)'),
    text: resolve('var(--font-color)'),
    secondary: resolve('var(--font-secondary-color)'),
    line: resolve('var(--line-color)'),
    relationship: resolve('var(--relationship-color)'),
    farRelationship: mix('var(--relationship-color)', 40, 'var(--canvas-background-color)'),
    accent: resolve('var(--accent-color)'),
    accentBackground: resolve('var(--accent-background-color)'),
    key: resolve('var(--key-color)'),
    shadow: resolve('var(--box-shadow-color)'),
    hover: resolve('var(--hover-background-color)'),
    icon: resolve('var(--icon-color)'),
    scrollThumb: resolve('var(--line-strong-color)'),
    note: resolve('var(--pane-background-color)'),
    error: resolve('var(--error-color)'),
    fonts,
    getGround: (color) =>
      resolve(`light-dark(${color}, color-mix(in oklab, ${color} 15%, var(--canvas-background-color)))`),
    getShades: (color) => {
      const known = shades.get(color);
      if (known) return known;
      const made: Shades = {
        border: mix(color, 45, 'var(--line-strong-color)'),
        header: mix(color, 16, 'var(--box-background-color)'),
        strip: mix(color, 82, 'var(--font-color)'),
        containerBorder: mix(color, 35, 'var(--canvas-background-color)'),
        container: mix(color, 5, 'var(--canvas-background-color)'),
      };
      shades.set(color, made);

      return made;
    },
  };
};

/** Turns any colour of a style sheet into plain red, green and blue, which a canvas understands fastest. */
const createColorReader = (probe: HTMLElement): ((color: string) => string) => {
  const pixel = createPen({ willReadFrequently: true });

  return (color) => {
    probe.style.color = '';
    probe.style.color = color;
    const computed = getComputedStyle(probe).color;
    if (!pixel) return computed;

    pixel.clearRect(0, 0, 1, 1);
    pixel.fillStyle = computed;
    pixel.fillRect(0, 0, 1, 1);
    const [red, green, blue, alpha = 255] = pixel.getImageData(0, 0, 1, 1).data;

    return alpha === 255 ? `rgb(${red}, ${green}, ${blue})` : `rgba(${red}, ${green}, ${blue}, ${alpha / 255})`;
  };
};

/** A pen on a canvas that nobody sees, in the fonts of the page. */
const createPen = (settings?: CanvasRenderingContext2DSettings): CanvasRenderingContext2D | null =>
  document.createElement('canvas').getContext('2d', settings);
