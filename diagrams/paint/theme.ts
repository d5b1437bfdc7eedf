import { memoize } from '../../common/memoize.ts';
import { blendOnto, mixColors } from './colors.ts';

/**
 * The colours of diagrams: for each, its name in the window's `tokens.css`, and its values in the light and the dark
 * theme.
 */
export const themeTokens = {
  canvas: ['canvas-background', '#f1f5f4', '#1a2425'],
  dot: ['canvas-dot', '#d3dcda', '#2a3637'],
  box: ['box-background', '#ffffff', '#293536'],
  text: ['font', '#192a2c', '#e0e8e7'],
  secondary: ['font-secondary', '#506263', '#abb9b9'],
  line: ['line', '#dde5e3', '#344142'],
  strongLine: ['line-strong', '#b9c6c4', '#4b5a5b'],
  relationship: ['relationship', '#738787', '#7d9192'],
  accent: ['accent', '#006a64', '#5cc9bb'],
  accentBackground: ['accent-background', '#d6efeb', '#1f4643'],
  key: ['key', '#85570f', '#dcb56d'],
  shadow: ['box-shadow', '#16343326', '#00000073'],
  hover: ['hover-background', '#1c4a460f', '#d6f2ee12'],
  icon: ['icon', '#415456', '#afbdbd'],
  note: ['pane-background', '#fcfdfd', '#212c2d'],
  error: ['error', '#b3262c', '#f58f87'],
} as const;

type Colors = Readonly<Record<keyof typeof themeTokens, string>>;

export interface Theme extends Colors {
  readonly appearance: 'light' | 'dark';
  /** The colour of lines at a small zoom, where thousands of them would hide the boxes otherwise. */
  readonly farRelationship: string;
}

const createTheme = (appearance: Theme['appearance']): Theme => {
  const colors = Object.fromEntries(
    Object.entries(themeTokens).map(([name, [, light, dark]]) => [name, appearance === 'dark' ? dark : light]),
  ) as Colors;
  return { ...colors, appearance, farRelationship: mixColors(colors.relationship, 40, colors.canvas) };
};

export const themes = { light: createTheme('light'), dark: createTheme('dark') } as const;

/**
 * Returns the theme with a person's colour for the canvas. In the dark theme, the canvas only gets a tint of it, so
 * that names stay readable.
 */
export const withGround = (theme: Theme, color: string | undefined): Theme =>
  color
    ? {
        ...theme,
        canvas: blendOnto(theme.appearance === 'dark' ? mixColors(color, 15, theme.canvas) : color, theme.canvas),
      }
    : theme;

/** The colours for an object that is switched off: its texts are grey, and its box is flat. */
const getDimmedTheme = memoize((theme: Theme): Theme => ({
  ...theme,
  text: theme.secondary,
  key: theme.secondary,
  box: theme.canvas,
}));

export const getBoxTheme = (theme: Theme, { isDimmed }: { readonly isDimmed?: boolean }): Theme =>
  isDimmed ? getDimmedTheme(theme) : theme;

export interface Shades {
  readonly border: string;
  readonly header: string;
  readonly strip: string;
  readonly containerBorder: string;
  readonly container: string;
}

const knownShades = { light: new Map<string, Shades>(), dark: new Map<string, Shades>() };

/** Returns the shades for a box or a container with this colour. They are needed for each box in every frame. */
export const getShades = ({ appearance }: Theme, color: string): Shades => {
  const known = knownShades[appearance].get(color);
  if (known) return known;

  const { strongLine, box, text, canvas } = themes[appearance];
  const shades: Shades = {
    border: mixColors(color, 45, strongLine),
    header: mixColors(color, 16, box),
    strip: mixColors(color, 82, text),
    containerBorder: mixColors(color, 35, canvas),
    container: mixColors(color, 7, canvas),
  };
  knownShades[appearance].set(color, shades);
  return shades;
};
