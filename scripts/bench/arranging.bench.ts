/*
 * Times how boxes are arranged, placed and drawn on generated models, and returns each result as
 * one line of text. The entries of `measures` create their models inside `run`, so one that isn't
 * started costs nothing. Two entries also judge the finished picture, because a fast arrangement
 * is worth little if its links cross or its boxes overlap.
 */
import { arrangeBoxes } from '../../diagrams/arrange/arrange.ts';
import { placeNewObjects } from '../../diagrams/arrange/placeNewObjects.ts';
import { moveToFreePlaces } from '../../diagrams/layout/moveToFreePlaces.ts';
import { drawSvg } from '../../diagrams/paint/drawSvg.ts';
import { emptyLayout } from '../../model/layout.ts';
import { placeInRows, createSchemaLikeRealOnes, judgePicture } from '../../testing/arrangements.ts';
import { createShopSource } from '../../testing/exampleShop.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import { formatTime, medianTime, type Measure } from './measure.ts';

const { target, options } = createShopSource();

const judgeArrangement = async (tables: number, containers: number): Promise<string> => {
  const { model, boxes, links } = createSchemaLikeRealOnes({ tables, containers });
  const arrange = () => arrangeBoxes({ target, model, layout: emptyLayout, boxes });
  const time = await medianTime(arrange, 3);
  // `medianTime` gives back only text, so the boxes to judge come from one more run, which isn't
  // timed.
  const { overlaps, shape, filled, crossings } = judgePicture((await arrange()).boxes, links);
  // The share compares with the same boxes in plain rows: 30 crossings against 120 there give
  // 0.25, printed as 25 %. It needs at least one crossing in the rows.
  const share = crossings / judgePicture(placeInRows({ model, boxes, links }), links).crossings;

  return `${time}; ${toPercent(share)} of the crossings in rows, ${shape.toFixed(2)}:1, ${toPercent(filled)} filled, ${overlaps} overlaps`;
};

const toPercent = (share: number): string => `${Math.round(100 * share)} %`;

/** Runs only once, since after an import, the model hasn't been read before either. */
const placeAll = async (entities: number): Promise<string> => {
  const { model } = createLargeModel(entities);
  let last = performance.now();
  let longest = 0;
  // The timer asks for a turn every millisecond. While other work holds the thread, the turn comes
  // late, and the gap since the last one is the pause.
  const recordTurn = () => {
    longest = Math.max(longest, performance.now() - last);
    last = performance.now();
  };
  const start = last;
  const timer = setInterval(recordTurn, 1);
  await placeNewObjects({ document: { model, layout: emptyLayout }, target, options });
  // Counts the stretch after the last tick too, and moves `last` to the end, which the total below
  // is taken from.
  recordTurn();
  clearInterval(timer);

  return `${formatTime(last - start)}, at most ${formatTime(longest)} without a pause`;
};

export const measures: readonly Measure[] = [
  ...[800, 1250, 5000].map((count) => ({
    name: `measure and arrange ${count} new entities`,
    run: () => placeAll(count),
  })),
  ...[800, 5000].map((count) => ({
    name: `draw ${count} entities as SVG`,
    run: async () => {
      const source = { ...createLargeModel(count), target, options };
      // The clock starts after the model has been created, so only the drawing counts.
      const start = performance.now();
      const { length } = drawSvg(source);
      return `${formatTime(performance.now() - start)}, ${(length / 1e6).toFixed(1)} MB`;
    },
  })),
  {
    name: 'a free place for one box among 5000',
    run: async () => {
      const { model, boxes } = createSchemaLikeRealOnes({ tables: 5000 });
      const { boxes: erd } = await arrangeBoxes({ target, model, layout: emptyLayout, boxes });
      const layout = { ...emptyLayout, erd };
      return medianTime(() => moveToFreePlaces({ model, layout, ids: ['table 0'], near: { x: 9000, y: 9000 } }));
    },
  },
  { name: 'arrange 800 tables like real ones', run: () => judgeArrangement(800, 0) },
  { name: 'arrange 400 tables in 5 containers', run: () => judgeArrangement(400, 5) },
];
