/*
 * Hangs an object on the window through which a program outside the page can move the diagram,
 * wait until it is sharp and ask where a box is. `show` and `box` each search for the box anew, so
 * they mean the same one as long as the scene stays the same.
 */
import type { Rectangle } from '../../../model/layout.ts';
import type { DiagramHandle } from './Diagram.tsx';
import { centreOn, toScreen } from '../../../diagrams/view.ts';

/** What programs that measure a diagram ask it. Lengths are pixels of the window. */
interface DiagramBench {
  /** Whether the picture is complete. */
  readonly sharp: () => boolean;
  readonly fit: () => void;
  /** Puts a box with many lines into the middle. */
  readonly show: (zoom: number) => void;
  readonly zoom: () => number;
  /** Where that box is. */
  readonly box: () => { readonly x: number; readonly y: number; readonly w: number; readonly h: number };
}

declare global {
  interface Window {
    diagramBench?: DiagramBench;
  }
}

const wantedLines = 30;

export const installDiagramBench = (diagram: DiagramHandle): void => {
  const findBox = (): Rectangle & { readonly id: string } => {
    const { boxes, lines } = diagram.getScene();
    const counts = new Map<string, number>();
    for (const { start, end } of lines) {
      // Both ends are counted, so a line from a box to itself counts twice.
      counts.set(start.id, (counts.get(start.id) ?? 0) + 1);
      counts.set(end.id, (counts.get(end.id) ?? 0) + 1);
    }
    const sorted = boxes.toSorted((one, other) => (counts.get(other.id) ?? 0) - (counts.get(one.id) ?? 0));
    // With the most lines first, `findLast` gives the least busy box that still has 30: of 80, 35
    // and 12 lines, the one with 35. If none has that many, the busiest is taken.
    const found = sorted.findLast(({ id }) => (counts.get(id) ?? 0) >= wantedLines) ?? sorted[0];

    return found ?? { id: '', x: 0, y: 0, width: 0, height: 0 };
  };

  window.diagramBench = {
    sharp: diagram.isSharp,
    fit: diagram.fit,
    show: (zoom) => diagram.setView(centreOn(findBox(), diagram.getSize(), zoom)),
    zoom: () => diagram.getView().zoom,
    box: () => {
      const { zoom } = diagram.getView();
      const box = findBox();
      // This place is relative to the diagram, so the diagram's own place in the window is added
      // below. Sizes grow with the zoom: a width of 200 at 0.5 is 100 pixels.
      const { x, y } = toScreen(diagram.getView(), box);
      const { left, top } = diagram.getPlace();
      return { x: x + left, y: y + top, w: box.width * zoom, h: box.height * zoom };
    },
  };
};
