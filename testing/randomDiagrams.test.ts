/*
 * Tests where boxes and lines end up in diagrams. The first test makes random edits and display
 * switches in a laid out model and compares what is drawn before and after each: `findOverlaps`
 * looks for new collisions, `findUntouched` for moves without need, and undo must bring back the
 * former layout. `fitWaitingBoxes` runs after each step, since no diagram is drawn here that would
 * do it. The second test sets nine tables on a grid with narrow gaps and looks for lines that
 * cross a box.
 */
import { expect, test } from 'vitest';
import { placeNewObjects } from '../diagrams/arrange/placeNewObjects.ts';
import { getSections } from '../diagrams/geometry/line.ts';
import { enlarge, getPointBoundaries, intersects } from '../diagrams/geometry/rectangles.ts';
import {
  frameGap,
  getAllBoxesFromDbLevel,
  getContainerBoxes,
  groupBoxesByContainer,
  noContainer,
} from '../diagrams/layout/containers.ts';
import { isGround } from '../diagrams/layout/units.ts';
import { hasNestedEntities } from '../config/features/features.ts';
import { getDiagramContent } from '../diagrams/scene/diagramContent.ts';
import { createScene } from '../diagrams/scene/scene.ts';
import { createMeasure } from '../diagrams/scene/findSizes.ts';
import { builtInRegistry, setConfigsByTarget } from '../config/registry/targetRegistry.ts';
import type { Document } from '../model/document.ts';
import type { Id } from '../model/ids.ts';
import { indexById } from '../model/indexById.ts';
import { emptyLayout, type Rectangle } from '../model/layout.ts';
import { displayCommands } from '../ui/diagram/page/displayCommands.ts';
import { resizeToContent } from '../ui/editing/diagramViews/fitBoxes.ts';
import { getDiagramSource } from '../ui/editing/diagramViews/diagramSource.ts';
import { connectFields } from '../ui/editing/relationships/connectFields.ts';
import { targetsChanged } from '../ui/store/targets.ts';
import { exampleTarget } from './examplePlugin.ts';
import { readTable } from './typedTables.ts';
import { getDocument, isSameDocument } from '../ui/store/document.ts';
import { getShownDiagram } from '../ui/store/openTabs.ts';
import { redo, undo } from '../ui/store/history.ts';
import type { WindowServices } from '../ui/store/services.ts';
import { createWindowStore, type Thunk, type WindowStore } from '../ui/store/store.ts';
import { createChance, createPicker, NothingToPick } from './edits/chance.ts';
import {
  createRandomModel,
  editsWithinModel,
  listRandomCases,
  targetsOfRandomModels,
} from './edits/createRandomModel.ts';
import { randomEdits } from './edits/randomEdits.ts';

const switches = ['togglePrimaryKeysOnly', 'toggleAllFields', 'toggleDataTypes', 'toggleDetails'] as const;

/** A person may put boxes on top of each other. The frames that follow them stay apart. */
const byHand = new Set(['drag a box', 'line up some boxes']);

test.each(listRandomCases(4))(
  'in the diagram of a $link model, what grows or appears pushes aside what it touches, and nothing else moves (seed $seed)',
  async ({ target, seed }) => {
    const pick = createPicker(seed);
    const services = {} as WindowServices;
    const mainModel = createRandomModel({ target, pick, names: editsWithinModel });
    const state = {
      services,
      isChecked: true,
      preloadedState: { targets: targetsOfRandomModels, mainModel, layout: emptyLayout },
    };
    // The display options come from a store without a layout. The layout made with them then goes
    // into the store that the test uses.
    const { options } = getDiagramSource(createWindowStore(state).getState());
    const { layout } = await placeNewObjects({ document: { model: mainModel, layout: emptyLayout }, target, options });
    const store = createWindowStore({ ...state, preloadedState: { ...state.preloadedState, layout } });
    const { dispatch, getState } = store;

    // A tree that a person has torn apart is put together again by the next edit, wherever its parts lie by then.
    const names = hasNestedEntities(target) ? editsWithinModel.filter((name) => !byHand.has(name)) : editsWithinModel;
    for (let step = 0; step < 60; step += 1) {
      // One switch is picked and put in three times, so it is three times as likely as any single
      // edit in the list.
      const name = pick([...names, ...Array<(typeof switches)[number]>(3).fill(pick(switches))]);
      const before = getDocument(getState());
      const command: Thunk<unknown> | undefined = indexCommands.get(name);
      try {
        dispatch(command ?? randomEdits[name]!(createChance(target, before.model, pick)));
        fitWaitingBoxes(store);
      } catch (error) {
        if (!(error instanceof NothingToPick)) throw error;
      }
      const after = getDocument(getState());
      // A step without effect has to end here. The undo below would otherwise take back an earlier
      // step.
      if (isSameDocument(after, before)) continue;
      // After a move by hand, boxes may overlap, so just the frames are checked against each
      // other.
      const isKeptApart = byHand.has(name) ? ({ isFrame }: Drawn) => isFrame : () => true;
      expect(findOverlaps(before, after, isKeptApart), `Step ${step}, ${name}`).toEqual([]);
      // Trees of nested entities are laid out anew by each edit.
      if (!byHand.has(name) && !hasNestedEntities(target))
        expect(findUntouched(before, after), `Step ${step}, ${name}`).toEqual([]);

      // Which names are shown is an option.
      if (name === 'couple names') continue;
      dispatch(undo);
      // One undo has to take back the edit together with the resizing that `fitWaitingBoxes` did
      // after it.
      expect(getState().layout, `Step ${step}, ${name}`).toEqual(before.layout);
      // Puts the edit back, so that the next step builds on it and the diagram keeps changing over
      // the 60 steps.
      dispatch(redo);
    }
  },
);

/** As the diagram in front does when it is drawn. */
const fitWaitingBoxes = ({ dispatch, getState }: WindowStore): void => {
  const { diagramId } = getShownDiagram(getState());
  const measure = createMeasure(getDiagramContent(getDiagramSource(getState()), diagramId));
  // Boxes that wait for a new size are listed in the layout by id. Those that the shown diagram
  // has no measure for are passed over.
  const sizes = (getState().layout.expandCollections ?? []).flatMap((id) => {
    const size = measure(id);
    return size ? { id, ...size } : [];
  });
  if (sizes.length > 0) dispatch(resizeToContent(sizes, diagramId));
};

const indexCommands = new Map<string, Thunk<unknown>>(switches.map((name) => [name, displayCommands[name].run]));

/**
 * Undefined stands for the main diagram, here and in the functions that take a `diagramId`.
 */
const listDiagrams = ({ layout }: Document): readonly (Id | undefined)[] => [
  undefined,
  ...(layout.diagramViews ?? []).map(({ id }) => id),
];

/**
 * `home` is the container that a box is grouped under, which may be `noContainer`. Frames have
 * none.
 */
interface Drawn {
  readonly id: Id;
  readonly home: Id | undefined;
  readonly isGround: boolean;
  readonly isFrame: boolean;
  readonly area: Rectangle;
}

const listDrawn = ({ model, layout }: Document, diagramId: Id | undefined): readonly Drawn[] => {
  const boxes = getAllBoxesFromDbLevel(layout, diagramId);
  // Turns the groups round, from boxes by container to the container of each box.
  const homes = new Map(
    [...groupBoxesByContainer(boxes, model)].flatMap(([id, list]) => list.map((box) => [box.id, id])),
  );
  // Frames have to come after the boxes: `findOverlaps` relies on this order when it tells a box
  // from the frame it is compared with.
  return [
    ...boxes.map((box) => ({
      id: box.id,
      home: homes.get(box.id),
      isGround: isGround(model, box),
      isFrame: false,
      area: box,
    })),
    ...getContainerBoxes(layout, diagramId).map((box) => ({
      id: box.id,
      home: undefined,
      isGround: false,
      isFrame: true,
      area: { width: 0, height: 0, ...box },
    })),
  ];
};

const findOverlaps = (before: Document, after: Document, isKeptApart: (drawn: Drawn) => boolean): readonly string[] =>
  listDiagrams(before).flatMap((diagramId) => {
    const former = indexById(listDrawn(before, diagramId));
    const drawn = listDrawn(after, diagramId).filter(isKeptApart);
    const areApart = (one: Drawn, other: Drawn): boolean => !intersects(one.area, other.area);
    // Compares each pair once, the earlier with the later, so in a mixed pair `one` is the box and
    // `other` the frame.
    return drawn.flatMap((one, place) =>
      drawn.slice(place + 1).flatMap((other) => {
        // Frames are compared with each other, and with what is in none.
        const isInFrame = other.isFrame && !one.isFrame && one.home !== noContainer;
        if (areApart(one, other) || isInFrame) return [];
        const [oneBefore, otherBefore] = [former.get(one.id), former.get(other.id)];
        // Two that were there before count if they were apart then. If one of them is new, any
        // overlap counts, unless one of the two is ground.
        if (oneBefore && otherBefore ? !areApart(oneBefore, otherBefore) : one.isGround || other.isGround) return [];
        return `${one.id} and ${other.id} on ${diagramId ?? 'the main diagram'}`;
      }),
    );
  });

/** Lists what has moved although nothing would be in its way, or in that of its container, where it was. */
const findUntouched = (before: Document, after: Document): readonly string[] =>
  listDiagrams(before).flatMap((diagramId) => {
    const former = indexById(listDrawn(before, diagramId));
    const drawn = listDrawn(after, diagramId);
    const isInTheWay = (was: Drawn): boolean => {
      // A box may also give way to something that comes close without touching it, up to half the
      // gap between frames.
      const reach = enlarge(was.area, frameGap / 2);
      return drawn.some((other) => {
        const otherBefore = former.get(other.id);
        // A box can't be in its own way, and a container and its contents overlap by nature.
        if (other.id === was.id || other.id === was.home || other.home === was.id) return false;
        // What was already this near before is no reason to move until it covers the old area. If
        // the reach were 20, a newcomer 15 away would count, but a neighbour that had stood 15
        // away all along would not.
        const wasNear = otherBefore && intersects(otherBefore.area, reach);
        return intersects(other.area, wasNear ? was.area : reach);
      });
    };
    return drawn.flatMap(({ id, area, isFrame, home: homeNow }) => {
      const was = former.get(id);
      // Passes over frames, new boxes, those that changed their container and those that kept
      // their corner. Growing in place is no move.
      if (isFrame || !was || was.home !== homeNow || (was.area.x === area.x && was.area.y === area.y)) return [];
      const home = former.get(was.home ?? '');
      // A box may also have moved along because its container had to make way.
      return isInTheWay(was) || (home && isInTheWay(home)) ? [] : `${id} on ${diagramId ?? 'the main diagram'}`;
    });
  });

test.each([16, 24, 45])('no line runs under a box where people have left gaps of %i pixels', (gap) => {
  const pick = createPicker(gap);
  const ids = Array.from({ length: 9 }, (_, index) => `table${index}`);
  const columns = ['a', 'b', 'c', 'd', 'e'];
  const drawn = Array.from({ length: 12 }, () => {
    // Tables get none, two or five columns besides the id, so that the rows of the grid differ in
    // height.
    const collections = ids.map((id) => readTable(`${id}: id int | ${columns.slice(0, pick([0, 2, 5])).join(', ')}`));
    const mainModel = { id: 'model', appTarget: exampleTarget.target.link, modelName: '', collections };
    const store = createWindowStore({ services: {} as WindowServices, isChecked: true, preloadedState: { mainModel } });
    store.dispatch(targetsChanged(setConfigsByTarget(builtInRegistry, exampleTarget)));
    for (let count = 0; count < 9; count += 1) {
      // Draws may repeat, and a table drawn twice is skipped, so a diagram has nine connections at
      // most.
      const [from, to] = [pick(ids), pick(ids)];
      if (from !== to)
        store.dispatch(connectFields({ fromPath: [from, `${from}.id`], toPath: [to], isAlternative: false }));
    }
    const source = getDiagramSource(store.getState());
    const measure = createMeasure(getDiagramContent(source));
    const sizes = ids.map((id) => measure(id)!);
    // A row is as high as the tallest of its three tables, so the gap to the next row is exact
    // below that one and wider below the others.
    const rows = [0, 3, 6].map((start) => Math.max(...sizes.slice(start, start + 3).map(({ height = 0 }) => height)));
    // With a gap of 16 and rows 80 and 120 high, table7 is in the second column of the third row:
    // x is 100 + 266 = 366, and y is 100 + 96 + 136 = 332.
    const erd = ids.map((id, index) => ({
      id,
      x: 100 + (index % 3) * (250 + gap),
      y: 100 + rows.slice(0, Math.floor(index / 3)).reduce((sum, height) => sum + height + gap, 0),
      width: 250,
      height: sizes[index]?.height ?? 100,
    }));
    return createScene(getDiagramContent({ ...source, layout: { ...emptyLayout, erd } }));
  });

  const hidden = drawn.flatMap(({ lines, boxes }) =>
    lines.filter(({ path }) =>
      getSections(path).some((section) => {
        // A straight section has no thickness, so it is widened a little to have an area that can
        // intersect. The boxes are made smaller by 1, so that a line which ends at a border or
        // runs along it isn't counted.
        const area = getPointBoundaries(section)!;
        return boxes.some((box) => intersects(enlarge(box, -1), enlarge(area, 0.1)));
      }),
    ),
  );
  expect(hidden.map(({ path }) => path)).toEqual([]);
});
