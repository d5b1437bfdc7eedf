import { marked, Marked } from 'marked';
import { useMemo } from 'react';
import { escapeHtml } from '../../common/escape.ts';
import { Markup } from './Markup.tsx';
import './markdown.css';

interface MarkdownProps {
  readonly text: string;
  /** Otherwise HTML in it is shown as it was written. */
  readonly hasHtml?: boolean;
}

/** The remarks in a template are for whoever fills it in. */
const plain = new Marked({
  renderer: { html: ({ text }) => (/^\s*<!--/.test(text) ? '' : escapeHtml(text)) },
});

/** A text as its Markdown means it. Loaded when first needed: `lazy(() => import('../look/Markdown.tsx'))`. */
const Markdown = ({ text, hasHtml = true }: MarkdownProps) => {
  const html = useMemo(() => {
    const options = { async: false, breaks: true } as const;
    return hasHtml ? marked.parse(text, options) : plain.parse(text, options);
  }, [text, hasHtml]);
  return <Markup className="markdown" html={html} />;
};

export default Markdown;
