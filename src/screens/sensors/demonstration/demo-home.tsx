import { router } from '../../../frame/navigation';
import { Row } from '../../../ui/kit/rows';

/** What live monitoring looks like begins here. Of its parts only the first is there. */
export const DemoHome = () => (
  <section className="card card--flush card--page">
    <Row onTouchTap={() => router.go('/players')}>LIVE Monitoring</Row>
    <Row>Historical</Row>
    <Row>Analytics</Row>
    <Row>Setup</Row>
  </section>
);
