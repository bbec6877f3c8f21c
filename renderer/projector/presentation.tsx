import '@fontsource-variable/source-sans-3/wght.css';
import './wall.css';
import { createRoot } from 'react-dom/client';
import { ProjectorSurface } from './projector-surface';

const root = document.getElementById('projector-root');
if (!root) throw new Error('projector root element missing');
createRoot(root).render(<ProjectorSurface />);
