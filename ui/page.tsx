/*
 * Loads fonts and styles, then renders an empty window element into the root.
 */
import '@fontsource-variable/ibm-plex-sans';
import '@fontsource/ibm-plex-mono';
import './look/tokens.css';
import './look/components.css';
import { createRoot } from 'react-dom/client';

const root = document.getElementById('root');
if (root) createRoot(root).render(<div className="window" />);
