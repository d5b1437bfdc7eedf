// Its languages and extensions look for it among the globals, so it must run before them. Where several modules import
// it themselves, the bundler doesn't keep that order.
import library from 'ace-builds';
import 'ace-builds/src-noconflict/mode-javascript.js';
import 'ace-builds/src-noconflict/mode-json.js';
import 'ace-builds/src-noconflict/mode-yaml.js';

export const ace = library;
