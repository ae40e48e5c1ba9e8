/// <summary>For C# that only has to compile.</summary>
static class Tests
{
    static void Main() => Check.Run(() => System.Threading.Tasks.Task.CompletedTask);
}
