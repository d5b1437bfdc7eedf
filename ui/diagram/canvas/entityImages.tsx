import type { SceneBox } from '../../../diagrams/scene/sceneItems.ts';

/** The images of entity icons by their addresses; nothing while one is on its way, or can't be had. */
const images = new Map<string, HTMLImageElement | undefined>();

export const findEntityImage = ({ icon }: SceneBox): HTMLImageElement | undefined => icon && images.get(icon.icon);

/** @returns whether there are images now that the last picture lacks */
export const loadEntityImages = async (boxes: readonly SceneBox[]): Promise<boolean> => {
  const missing = new Set<string>();
  for (const { icon } of boxes) if (icon && !images.has(icon.icon)) missing.add(icon.icon);

  const loaded = await Promise.all([...missing].map(loadImage));
  return loaded.includes(true);
};

const loadImage = async (address: string): Promise<boolean> => {
  images.set(address, undefined);
  const image = new Image();
  // A picture with foreign images in it couldn't be saved.
  image.crossOrigin = 'anonymous';
  image.src = address;
  try {
    await image.decode();
  } catch {
    return false;
  }
  images.set(address, image);
  return true;
};
