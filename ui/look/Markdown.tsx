import { Marked, type RendererObject } from 'marked';
import { useMemo } from 'react';
import { escapeHtml } from '../../common/escape.ts';
import { Markup } from './Markup.tsx';
import './markdown.css';

interface MarkdownProps {
  readonly text: string;
  /** Otherwise HTML in it is shown as it was written. */
  readonly hasHtml?: boolean;
}

/** Drawn as a sign, since nobody can tick it here. */
const checkbox: RendererObject['checkbox'] = ({ checked }) => (checked ? '☑ ' : '☐ ');

const rich = new Marked({ renderer: { checkbox } });

/** The remarks in a template are for the person who fills it in. */
const plain = new Marked({
  renderer: { checkbox, html: ({ text }) => (/^\s*<!--/.test(text) ? '' : escapeHtml(text)) },
});

/** A text as its Markdown means it. Loaded when first needed: `lazy(() => import('../look/Markdown.tsx'))`. */
const Markdown = ({ text, hasHtml = true }: MarkdownProps) => {
  const html = useMemo(() => {
    const options = { async: false, breaks: true } as const;
    return (hasHtml ? rich : plain).parse(text, options);
  }, [text, hasHtml]);
  return <Markup className="markdown" html={html} />;
};

export default Markdown;
