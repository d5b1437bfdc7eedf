import contrast from 'lucide-static/icons/contrast.svg?raw';
import house from 'lucide-static/icons/house.svg?raw';

/** Each icon names one kind of object or one command, everywhere the same. */
const drawings = { contrast, house };

export type IconName = keyof typeof drawings;

export const Icon = ({ name, className = 'icon' }: { readonly name: IconName; readonly className?: string }) => (
  <svg className={className} viewBox="0 0 24 24" aria-hidden dangerouslySetInnerHTML={{ __html: shapesOf(drawings[name]) }} />
);

const shapesOf = (drawing: string): string => drawing.slice(drawing.indexOf('>', drawing.indexOf('<svg')) + 1, drawing.lastIndexOf('</svg>'));
