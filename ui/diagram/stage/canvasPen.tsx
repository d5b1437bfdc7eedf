import type { Pen } from '../../../diagrams/paint/pen.ts';

/** The images of entity icons by their addresses; nothing while one is on its way, or can't be had. */
const images = new Map<string, HTMLImageElement | undefined>();
const outlines = new Map<string, Path2D>();

/** The window's own painters may use all of a canvas. */
export type CanvasPen = CanvasRenderingContext2D & Pick<Pen, 'strokeOutline' | 'drawImageAt'>;

export const createCanvasPen = (canvas: HTMLCanvasElement, settings?: CanvasRenderingContext2DSettings): CanvasPen => {
  const context = canvas.getContext('2d', settings);
  if (!context) throw new Error('This browser cannot draw on a canvas');

  return Object.assign(context, {
    strokeOutline: (outline) => {
      const path = outlines.get(outline) ?? new Path2D(outline);
      outlines.set(outline, path);
      context.stroke(path);
    },
    drawImageAt: (address, { x, y, width, height }) => {
      const image = images.get(address);
      if (image) context.drawImage(image, x, y, width, height);
      return image !== undefined;
    },
  } satisfies Partial<Pen>);
};

/** @returns whether there are images now that the last picture lacks */
export const loadEntityImages = async (
  boxes: readonly { readonly icon?: { readonly icon: string } | undefined }[],
): Promise<boolean> => {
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
