import { sha256 } from '../src/platform/accounts/sha256';
import { train } from '../test/training';

// Has the players of a coach train until Ctrl+C. Sign in as the demonstration's coach:
// npx tsx scripts/wear.ts http://localhost:3000 coach@demo.invalid PASSWORD
// With the server's GATEWAY_KEY in the environment a gateway also passes on how their muscles and hearts work.
const [url = '', email = '', password = ''] = process.argv.slice(2);
await train({
  url,
  login: { user: { email }, password: { digest: sha256(password), algorithm: 'sha-256' } },
  gatewayKey: process.env.GATEWAY_KEY,
});
