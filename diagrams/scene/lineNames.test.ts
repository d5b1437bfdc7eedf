/*
 * Checks where the names of lines are placed, and how they are painted. Lines are written as short
 * strings of points, and most tests compare the places that createLineNames finds for them. Two
 * tests go on to the SVG text, because gaps in crossed lines and the names of selected lines only
 * show there. Names are placed when find is called, in the order of the lines, so earlier lines
 * choose first.
 */
import { expect, test } from 'vitest';
import type { Rectangle } from '../../model/layout.ts';
import { intersects } from '../geometry/rectangles.ts';
import { paintItems } from '../paint/paintScene.ts';
import { themes } from '../paint/theme.ts';
import { writeSvg } from '../paint/writeSvg.ts';
import { getHighlights, noSelection } from './highlights.ts';
import { createLineNames } from './lineNames.ts';
import { emptyScene } from './scene.ts';
import type { SceneBox, SceneLine } from './sceneItems.ts';

/**
 * Reads points such as "0,0 400,0". An empty name in the last parameter makes a line that is
 * merely in the way, since placeName returns nothing for it.
 */
const createLine = (id: string, points: string, more: Partial<SceneLine> = {}): SceneLine => {
  const path = points.split(' ').map((point) => {
    const [x = 0, y = 0] = point.split(',').map(Number);
    return { x, y };
  });
  const end = { id: 'box', x: 0, y: 0, width: 0, height: 0, side: 'right' } as const;
  const ends = { start: end, end, relationship: { id, name: id }, style: {} };
  const look = {
    kind: 'line',
    role: 'relationship',
    lineType: 'Orthogonal',
    thickness: 2,
    isHandShaped: false,
  } as const;
  return { ...look, ...ends, id, name: `foreign_key_${id}`, path, ...more };
};
const createBox = (area: Rectangle) => ({ ...area, kind: 'box', id: 'box' }) as SceneBox;
const find = (lines: readonly SceneLine[], boxes: readonly SceneBox[] = []) =>
  lines.map(createLineNames({ lines, boxes }).find(lines));

test('names of lines that run side by side, or slant across each other, lie over none and over no box', () => {
  const boxes = [createBox({ x: 180, y: 80, width: 60, height: 60 })];
  // The lines are 8 apart and a name is 11 high, so a name between two of them would hide one.
  const beside = [0, 8, 16, 24, 32].map((y) => createLine(`${y}`, `0,${100 + y} 400,${100 + y}`));
  const slanting = ['0,0 400,400', '0,400 400,0'].map((path) => createLine(path, path, { lineType: 'Oblique' }));
  const names = find([...beside, ...slanting], boxes);
  const areas = names.map((name) => name?.covered ?? []);

  expect(names.filter(Boolean).length).toBeGreaterThan(3);
  // The name's own areas are taken out, or each name would count as covered by itself.
  const isCovered = (area: Rectangle, owner: number) =>
    [...boxes, ...areas.toSpliced(owner, 1).flat()].some((other) => intersects(area, other));
  expect(areas.some((own, owner) => own.some((area) => isCovered(area, owner)))).toBe(false);
});

test('a name looks for a place where no line crosses it, and stands across lines, but never along one', () => {
  const crossing = createLine('crossing', '200,-300 200,300', { name: '' });
  const [free] = find([createLine('free', '0,0 400,0'), crossing]);
  // The gaps of 40 are below leastRoom, so no stretch is clear and the search is repeated without
  // regard to crossing lines. The line above then forces the name below, at y 12.
  const bars = [40, 80, 120, 160].map((x) => createLine(`${x}`, `${x},-300 ${x},300`, { name: '' }));
  const above = createLine('above', '0,-8 200,-8', { name: '' });
  const [crossed] = find([createLine('crossed', '0,0 200,0'), above, ...bars]);
  const below = createLine('below', '0,8 200,8', { name: '' });
  const [crowded] = find([createLine('crowded', '0,0 200,0'), above, below]);

  expect(free?.covered.some((area) => area.x < 200 && area.x + area.width > 200)).toBe(false);
  expect(crossed).toMatchObject({ text: 'foreign_key_crossed', y: 12 });
  expect(crowded).toBeUndefined();
});

test('a name hides no mark at the end of another line, which would say something else without it', () => {
  // Gives 1 for a name on the right of the upright line, -1 for the left and 0 for none. The right
  // is usual; an end at x 16 has its mark there and drives the name to the left.
  const getSide = (ends: string) => {
    const [name] = find([createLine('a', '0,0 0,140'), createLine('marked', ends, { name: '' })]);
    return Math.sign(name?.covered[0]?.x ?? 0);
  };
  expect([getSide('100,70 -100,70'), getSide('16,70 -100,70'), getSide('100,70 -20,70')]).toEqual([1, -1, 1]);
});

test('lines have a gap where the name of another one stands', () => {
  const bars = [40, 80, 120, 160].map((x) => createLine(`${x}`, `${x},-40 ${x},40`, { name: '' }));
  const lines = [createLine('crossed', '0,0 200,0'), ...bars];
  const scene = { ...emptyScene, lines };
  const look = { highlights: getHighlights(scene, noSelection), lineNames: createLineNames(scene) };
  const area = { x: 0, y: -50, width: 200, height: 100 };
  const svg = writeSvg({ area, paint: (sheet) => paintItems({ ...sheet, ...look }, lines) }, { theme: themes.light });

  // The picture with a hole in it, and then the lines.
  const hole = 'M48.39 -1.5L151.61 -1.5L151.61 -12.5L48.39 -12.5Z';
  // The hole is 103.22 wide with its middle at x 100, the middle of the line, and the bars are
  // painted inside the clipped group.
  expect(svg).toMatch(
    new RegExp(`<clipPath id="clip1">\n<path d="M100 -52.+Z${hole}"/>\n</clipPath><g clip.+\n.+M40 -40L40 40`),
  );
});

test('a name that is too long for its line is cut where names differ least, and one without room is left out', () => {
  // Both names are the same, so only the length decides: 80 less endRoom at both ends is under
  // leastRoom.
  const [long, short] = find([
    createLine('of_orders_to_customers', '0,0 140,0'),
    createLine('of_orders_to_customers', '0,90 80,90'),
  ]);
  expect(long?.text).toMatch(/^foreign.*….*mers$/);
  expect(short).toBeUndefined();
});

test('a name stays where it is until something gets in its way, and says then where the picture changes', () => {
  const lines = [createLine('a', '0,0 400,0'), createLine('b', '0,90 400,90')];
  const before = createLineNames({ lines, boxes: [] });
  // This must come before the next diagram is created, which can only keep names that were already
  // placed.
  const [first, second] = lines.map(before.find(lines));
  const inTheWay = [createBox({ x: 190, y: -20, width: 10, height: 40 })];
  const after = createLineNames({ lines: [...lines], boxes: inTheWay }, before);

  expect(after.find(lines)(lines[1]!)).toBe(second);
  expect(after.find(lines)(lines[0]!)).not.toEqual(first);
  // The old and new places of the first name are in one row, so a height of 11 shows that the
  // second name isn't included.
  expect(after.changed).toMatchObject({ height: 11 });

  // The new line runs 8 above the second one, through its name, which moves below: 90 + 12 = 102.
  const along = createLineNames({ lines: [...lines, createLine('c', '0,82 400,82', { name: '' })], boxes: [] }, before);
  expect(lines.map(along.find(lines))).toMatchObject([first, { y: 102 }]);
});

test('a line whose name was left out shows it while it is selected', () => {
  // At a length of 60, too little room is left between the ends for even a shortened name.
  const line = createLine('orders', '0,0 60,0');
  const scene = { ...emptyScene, lines: [line] };
  const paint = (relationshipIds: readonly string[]) => {
    const highlights = getHighlights(scene, { ...noSelection, relationshipIds });
    const look = { highlights, lineNames: createLineNames(scene) };
    const area = { x: -100, y: -50, width: 300, height: 100 };
    return writeSvg({ area, paint: (sheet) => paintItems({ ...sheet, ...look }, [line]) }, { theme: themes.light });
  };

  expect(paint([])).not.toContain('foreign_key_orders');
  expect(paint(['orders'])).toContain('foreign_key_orders');
});
