/*
 * Draws the icon for a mark and gives its word as label and tooltip, while data-mark lets the
 * style sheet colour it. Most icons are SVG files imported as text; a plain string names an icon
 * that Icon knows itself.
 */
import circleAlert from 'lucide-static/icons/circle-alert.svg?raw';
import circleArrowRight from 'lucide-static/icons/circle-arrow-right.svg?raw';
import circleMinus from 'lucide-static/icons/circle-minus.svg?raw';
import circlePlus from 'lucide-static/icons/circle-plus.svg?raw';
import zap from 'lucide-static/icons/zap.svg?raw';
import { getText } from '../../config/texts/getText.ts';
import { Icon, type IconName } from '../look/Icon.tsx';
import { markTexts, type Mark } from './rowMarks.ts';

/**
 * The type demands an icon for each mark but ghost, so a new mark doesn't compile until it has one
 * here. The keys also limit what MarkSign accepts. Two drawings serve two marks each, such as
 * added and referenceDiffAdded, which only the word and data-mark then tell apart.
 */
const signs: Readonly<Record<Exclude<Mark, 'ghost'>, IconName>> = {
  added: { drawing: circlePlus },
  deleted: { drawing: circleMinus },
  kept: 'undo2',
  modified: { drawing: circleAlert },
  moved: { drawing: circleArrowRight },
  conflicted: { drawing: zap },
  referenceDiffAdded: { drawing: circlePlus },
  referenceDiffModified: { drawing: circleAlert },
};

/** A difference is told by its sign and its word. The colour only repeats it. */
export const MarkSign = ({ mark }: { readonly mark: keyof typeof signs }) => {
  const text = getText(markTexts[mark]);
  return (
    <span className="mark-sign" role="img" aria-label={text} title={text} data-mark={mark}>
      <Icon name={signs[mark]} />
    </span>
  );
};
