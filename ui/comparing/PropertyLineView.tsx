/*
 * Draws one property as a row with a cell for each column, and offers boxes for taking either side
 * where the merged column is among them. The side taken is derived from the decisions; a press
 * dispatches pressPropertyBox, and its effect comes back through the decisions passed in. The cell
 * of the merged model shows the line's merged text if there is one, and otherwise what the boxes
 * foresee.
 */
import { getText } from '../../config/texts/getText.ts';
import type { ChosenSide, ComparedRow, Decisions } from '../../compare/visual/comparison.ts';
import { useWindowDispatch } from '../frame/hooks.tsx';
import { Icon } from '../look/Icon.tsx';
import { getPropertySide, pressPropertyBox } from './decide.ts';
import { MarkSign } from './MarkSign.tsx';
import type { PropertyLine } from './propertyLines.ts';
import type { Column } from './rowMarks.ts';
import { SideBox } from './SideBox.tsx';

interface PropertyLineProps {
  readonly line: PropertyLine;
  readonly row: ComparedRow;
  readonly columns: readonly Column[];
  readonly decisions: Decisions;
  /** The merged model won't have the object. */
  readonly isMissing: boolean;
  /** The model has it otherwise than the polyglot one that it follows. */
  readonly isOwn: boolean;
  /** Both sides have changed it. */
  readonly isConflict: boolean;
  /** Nobody has chosen one of them yet. */
  readonly isUndecided: boolean;
}

/** A property as each side has it, and as the merged model will. */
export const PropertyLineView = ({
  line,
  row,
  columns,
  decisions,
  isMissing,
  isOwn,
  isConflict,
  isUndecided,
}: PropertyLineProps) => {
  const dispatch = useWindowDispatch();
  const { name, depth, isHeading, left, right, difference } = line;
  // Undefined has two meanings: the property doesn't differ, or it does and no side is taken
  // clearly. Boxes exist only for a difference, so for them it means mixed.
  const taken = difference && getPropertySide(decisions, row, difference);
  // The merged text is empty for an object that will be missing. After that, `??` lets an empty
  // merged text stand, where `||` would replace it with a foreseen one.
  const values: Readonly<Record<Column, string>> = {
    left,
    right,
    merged: isMissing ? '' : (line.merged ?? foreseeText(line, taken)),
  };
  const hasBoxes = columns.includes('merged');
  // The object has to exist on both sides. Where only one has it, its properties get no boxes of
  // their own.
  const canDecide = difference && hasBoxes && row.left && row.right;
  // 'both' ticks the two boxes together. As long as the property is undecided, they are neither
  // ticked nor mixed, whatever the decisions yield. SideBox takes any whyNot but undefined as a
  // reason to be disabled, so decidedBy has to be undefined for a difference that can be pressed.
  const getBox = (side: 'left' | 'right') =>
    canDecide && (
      <SideBox
        side={side}
        isTaken={!isUndecided && (taken === side || taken === 'both')}
        isMixed={!isUndecided && taken === undefined}
        whyNot={difference.decidedBy && getText('PROPERTIES_PANE___COMPARE_CHECKBOX_DISABLED_REASON')}
        onPress={() => dispatch(pressPropertyBox(row, difference, side))}
      />
    );
  // The box of the left side follows its value, and that of the right side precedes it. A heading
  // whose value only repeats its name shows it once. For data-boxes, `|| undefined` leaves the
  // attribute out, since React would write false as text and a selector for its presence would
  // still match.
  return (
    <div
      className="property-line"
      // Its boxes are called alike in all lines.
      role={canDecide ? 'group' : undefined}
      aria-label={canDecide ? name : undefined}
      data-mark={difference?.type}
      data-heading={isHeading}
    >
      {columns.map((column) => (
        <div key={column} className="compared-cell" data-column={column} data-boxes={hasBoxes || undefined}>
          {column === 'right' && getBox('right')}
          {column === 'left' && difference && (
            <span className="compared-signs">
              <MarkSign mark={isConflict ? 'conflicted' : difference.type} />
            </span>
          )}
          {column === 'left' && (
            <span className="property-name name" title={name} style={{ paddingLeft: depth * 14 }}>
              {name}
            </span>
          )}
          {!(isHeading && values[column] === name) && (
            <span className="name" title={values[column]}>
              {values[column]}
            </span>
          )}
          {column === 'right' && difference?.isIncompatible && (
            <span className="row-error" title={getText('MODEL_COMPARISON_VIEW__INCOMPATIBILITY_TYPES')}>
              <Icon name="triangleAlert" />
              {getText('MODEL_COMPARISON_VIEW__INCOMPATIBILITY_TYPES')}
            </span>
          )}
          {column === 'right' && isOwn && (
            <span
              className="own-property"
              title={getText('MODEL_COMPARISON_VIEW__IMPACT_ANALYSIS_REFERENCE_DIFF_PROPERTY')}
            >
              <MarkSign mark="referenceDiffModified" />
            </span>
          )}
          {column === 'left' && getBox('left')}
        </div>
      ))}
    </div>
  );
};

/** As the boxes say, before the merged model is there. */
const foreseeText = ({ left, right, difference }: PropertyLine, taken: ChosenSide | undefined): string => {
  // For example, "a" on the left and "b" on the right are foreseen as "a, b".
  if (taken === 'both') return [left, right].join(', ');
  // Anything but 'left' means the right text, also when no side is taken. If that is empty, the
  // difference decides: with left "x" and right "", a differing property stays empty, because that
  // is what the right side has, while one without a difference falls back to "x".
  return taken === 'left' ? left : right || (difference ? '' : left);
};
