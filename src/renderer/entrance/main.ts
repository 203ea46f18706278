import { CLIENT_VERSION } from '@common/pages';
import '@foundation/theme/theme.css';
import './welcome.css';

document.querySelector('.version')!.textContent = CLIENT_VERSION;
