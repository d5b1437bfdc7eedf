import type { Size } from '../../model/layout.ts';

/** The tabs and the tools above a page. */
const barHeight = 72;

/** Measures the page in front. Without one, the window is laid out unseen as it will be when a model is open. */
export const measurePage = (columns: string): Size => {
  const page = document.querySelector('.central-page')?.getBoundingClientRect();
  if (page) return { width: page.width, height: page.height };

  const window = document.createElement('div');
  window.className = 'window';
  Object.assign(window.style, {
    position: 'fixed',
    visibility: 'hidden',
    width: '100vw',
    gridTemplateColumns: columns,
  });
  document.body.append(window);
  const tracks = getComputedStyle(window);
  const toLengths = (list: string): readonly number[] => list.split(' ').map(parseFloat);
  const [, height = 0] = toLengths(tracks.gridTemplateRows);
  // The page takes what the panes leave, which is more than each of them has, unless the window is very narrow.
  const width = Math.max(...toLengths(tracks.gridTemplateColumns));
  window.remove();
  return { width, height: height - barHeight };
};
