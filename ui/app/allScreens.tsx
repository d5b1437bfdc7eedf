import type { Screens } from '../frame/registerScreens.tsx';

/** In a file of its own: what is found here is imported before all else in its file, and its styles would come first. */
export const allScreens = Object.values(
  import.meta.glob<Screens>('../*/screens.tsx', { eager: true, import: 'screens' }),
);
