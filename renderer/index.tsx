import './frame/frame.css';
import './shell/shell.css';
import { startPage } from './common/page';
import { App } from './frame/app';

startPage(<App />);
