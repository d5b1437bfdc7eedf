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
  /** Containers that are left out with their members. `noContainer` represents all objects without a container. */
  readonly hiddenContainers?: readonly Id[];
  readonly hiddenObjects?: ReadonlySet<Id>;
  /** Whether boxes must be measured again because other options apply, such as another kind of names. */
  readonly refitsBoxes?: boolean;
}

/** A complete diagram without a selection, which can be painted with any pen. It has no background. */
export interface Drawing {
  readonly area: Rectangle;
  readonly isEmpty: boolean;
  /** Paints the diagram. Items outside of the visible part may be left out. */
  readonly paint: (sheet: Sheet) => void;
  /**
   * Whether an area certainly contains nothing but the background of containers. Only diagrams with wide gaps have this
   * function.
   */
  readonly isBlank?: (area: Rectangle) => boolean;
}

/**
 * Creates the drawing of a diagram. Its area contains everything that is painted, without a margin, and is undefined
 * for an empty diagram.
 */
export type Drawer = (
  request: DrawingRequest,
) => Pick<Drawing, 'paint' | 'isBlank'> & { readonly area: Rectangle | undefined };

const emptyArea: Rectangle = { x: 0, y: 0, width: 300, height: 180 };

/** Creates the drawing of any diagram of a model, without a page. */
export const getDrawing = (request: DrawingRequest): Drawing => atOnce(getDrawingInSlices(request));

/** The same in slices, so that the window can respond in between. */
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
