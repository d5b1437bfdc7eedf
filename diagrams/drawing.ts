import { assertNever } from '../common/assertNever.ts';
import { atOnce, type Sliced } from '../common/breathe.ts';
import { erdConfig } from '../config/defaults/diagramConstants.ts';
import type { Id } from '../model/ids.ts';
import type { Rectangle } from '../model/layout.ts';
import { showDefinitionsAsEntities } from './definitions/asEntities.ts';
import type { DiagramName } from './diagramName.ts';
import { enlarge } from './geometry/rectangles.ts';
import { drawGraph } from './graph/drawGraph.ts';
import { drawErd } from './paint/drawErd.ts';
import type { Sheet } from './paint/pen.ts';
import type { DiagramSource } from './scene/diagramContent.ts';
import { drawTree } from './tree/drawTree.ts';

export interface DrawingRequest extends DiagramSource, DiagramName {
  /** Left out with their members; `noContainer` stands for all that lies in none. */
  readonly hiddenContainers?: readonly Id[];
  /** The boxes were measured under other options, with the other kind of names for example. */
  readonly refitsBoxes?: boolean;
}

/** A whole diagram with nothing selected, ready for any pen. It leaves the ground as it is. */
export interface Drawing {
  readonly area: Rectangle;
  readonly isEmpty: boolean;
  /** May leave out what is not in the sheet's sight. */
  readonly paint: (sheet: Sheet) => void;
  /** Whether surely nothing is painted in an area but the ground of containers. Only diagrams with wide gaps can tell. */
  readonly isBlank?: (area: Rectangle) => boolean;
}

/** The area of a drawing is that of all that is painted, without a margin. An empty diagram has none. */
export type Drawer = (
  request: DrawingRequest,
) => Pick<Drawing, 'paint' | 'isBlank'> & { readonly area: Rectangle | undefined };

const emptyArea: Rectangle = { x: 0, y: 0, width: 300, height: 180 };

/** Any diagram of a model, without a page. */
export const getDrawing = (request: DrawingRequest): Drawing => atOnce(getDrawingInSlices(request));

/** The same in slices, between which a window can react. */
export function* getDrawingInSlices(request: DrawingRequest): Sliced<Drawing> {
  const { area, ...painting } = yield* draw(request);
  const { x, y, width, height } = enlarge(area ?? emptyArea, erdConfig.padding / 2);

  return {
    area: { x: Math.floor(x), y: Math.floor(y), width: Math.ceil(width), height: Math.ceil(height) },
    isEmpty: !area,
    ...painting,
  };
}

function* draw(request: DrawingRequest): Sliced<ReturnType<Drawer>> {
  switch (request.kind) {
    case 'tree':
      return drawTree(request);
    case 'graph':
      return drawGraph(request);
    case 'definitions':
      return yield* drawErd({ ...showDefinitionsAsEntities(request), diagramId: undefined });
    case 'erd':
    case undefined:
      return yield* drawErd(request);
    default:
      return assertNever(request.kind);
  }
}
