import { config } from 'zod';
import '#renderer/ui/tokens.css';

config({ jitless: true });
