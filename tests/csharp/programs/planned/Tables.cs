#nullable enable
using System.Globalization;
using Kvx.Unity.Core;

/// <summary>Lists on a Turkish device, where texts have another order than elsewhere.</summary>
static class Tests
{
    static void Main() => Check.Run(async () =>
    {
        CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = new CultureInfo("tr-TR");
        await Tables.Compare(new KvxDomain(), new PlayerSession());
    });
}
