import { commitGraphColorCount } from '../../../common/git/records.ts';
import { rowHeight } from '../../browser/useRowWindow.tsx';
import { generatePath } from './generatePath.ts';
import type { HistoryGraph as Graph } from './graph.ts';

const laneWidth = 12;
const mostLanes = 12;
const dotRadius = 3.5;

/** More lanes than there is room for come closer together. */
export const getGraphWidth = ({ laneCount }: Graph): number => Math.min(laneCount, mostLanes) * laneWidth;

const toY = (row: number) => row * rowHeight + rowHeight / 2;

/** `--lane-color` of what belongs to a lane. */
export const getLaneStyle = (color: number) =>
  ({ '--lane-color': `var(--git-lane-${color % commitGraphColorCount}-color)` }) as object;

interface HistoryGraphProps {
  readonly graph: Graph;
}

/** The commits as dots beside their rows, with the lines of their branches. The rows say all of it in words. */
export const HistoryGraph = ({ graph }: HistoryGraphProps) => {
  const { dots, lines, laneCount } = graph;
  const width = getGraphWidth(graph);
  const distance = laneCount > 1 ? (width - laneWidth) / (laneCount - 1) : 0;
  const toX = (lane: number) => lane * distance + laneWidth / 2;
  return (
    <div className="git-graph" aria-hidden>
      <svg width={width} height={dots.length * rowHeight}>
        {lines.map(({ points, color, isOpen }, index) => (
          <path
            key={index}
            d={generatePath(points.map(({ x, y }) => ({ x: toX(x), y: toY(y) })))}
            data-is-open={isOpen}
            style={getLaneStyle(color)}
          />
        ))}
        {dots.map(({ lane, color, isOpen }, index) => (
          <circle
            key={index}
            cx={toX(lane)}
            cy={toY(index)}
            r={dotRadius}
            data-is-open={isOpen}
            style={getLaneStyle(color)}
          />
        ))}
      </svg>
    </div>
  );
};
