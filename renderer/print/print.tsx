import '@fontsource-variable/source-sans-3/wght.css';
import '@fontsource-variable/source-sans-3/wght-italic.css';
import '../common/tokens.css';
import './paper.css';
import { createRoot } from 'react-dom/client';
import { PrintRoute } from './route';

const root = document.getElementById('print-root');
if (!root) throw new Error('print root element missing');
createRoot(root).render(<PrintRoute />);
