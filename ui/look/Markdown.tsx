import { marked } from 'marked';
import { useMemo } from 'react';
import { Markup } from './Markup.tsx';
import './markdown.css';

/** A text as its Markdown means it. Loaded when first needed: `lazy(() => import('../look/Markdown.tsx'))`. */
const Markdown = ({ text }: { readonly text: string }) => {
  const html = useMemo(() => marked.parse(text, { async: false, breaks: true }), [text]);
  return <Markup className="markdown" html={html} />;
};

export default Markdown;
